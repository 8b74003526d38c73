import type { BootstrapTool } from '../../types'

export interface LocalTool {
  title: string
  purpose: string
  /** For whoever would rather install it by hand. */
  command: string
}

export type LocalToolId = Extract<BootstrapTool, 'claude' | 'codex'>

export const LOCAL_TOOLS: Record<LocalToolId, LocalTool> = {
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
}
