import { NUVRO_CLI_INSTALL_COMMAND } from '../../lib/productCli/installCommand'
import type { BootstrapTool } from '../../types'

export interface LocalTool {
  title: string
  purpose: string
  /** For whoever would rather install it by hand. */
  command: string
}

/** Tools that a chat can run on. */
export const ENGINE_TOOLS = ['claude', 'codex'] as const
export type LocalToolId = (typeof ENGINE_TOOLS)[number]

export const LOCAL_TOOLS: Record<BootstrapTool, LocalTool> = {
  claude: {
    title: 'Claude Code',
    purpose: 'Chats with Claude on this computer.',
    command: 'npm install -g @anthropic-ai/claude-code',
  },
  codex: {
    title: 'Codex',
    purpose: 'Chats with Codex on this computer.',
    command: 'npm install -g @openai/codex',
  },
  nuvro: {
    title: 'Nuvro CLI',
    purpose: 'Keeps calendar, skills, and tasks in sync with chat.',
    command: NUVRO_CLI_INSTALL_COMMAND,
  },
}
