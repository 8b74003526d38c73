/** The engines themselves, with models that answer on this machine. */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { programPath } from '../../tools/installedEngines.mjs'
import type { Move } from '../fakes/models/moves'

/** What it takes to lead a chat with an engine. */
export interface ChatEngine {
  backend: string
  start: 'startLocalChat' | 'startCodexChat' | 'startAcpChat'
  /** What an application has in its environment that runs it in another way than usual. */
  settings?: Record<string, string>
  /** Sends it to these models. Answers what the application needs in its environment. */
  connect(modelsUrl: string, home: string): Record<string, string>
}

export interface RealEngine extends ChatEngine {
  backend: 'claude' | 'codex'
  /** How its models replace a line of a file. */
  replaceLine(file: string, old: string, line: string): Move[]
  /** How its models run a shell command. */
  run(command: string): Move
  /** How its models use a tool of the application's browser. */
  browse(tool: string, input: object): Move
}

export const claudeCode: RealEngine = {
  backend: 'claude',
  start: 'startLocalChat',
  connect: modelsUrl => ({
    TARQUEN_CLAUDE_BIN: programPath('claude'),
    ANTHROPIC_BASE_URL: modelsUrl,
    ANTHROPIC_API_KEY: 'any',
    CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: '1',
    CLAUDE_CODE_MAX_RETRIES: '0',
    // Otherwise it refuses to work for the root user, whose tests these are in many a container.
    IS_SANDBOX: '1',
  }),
  replaceLine: (file_path, old_string, new_string) => [
    { calls: 'Read', with: { file_path } },
    { calls: 'Edit', with: { file_path, old_string, new_string } },
  ],
  run: command => ({ calls: 'Bash', with: { command } }),
  browse: (tool, input) => ({ calls: `mcp__nuvro-browser__${tool}`, with: input }),
}

/** One process for the whole chat. */
export const warmClaudeCode: RealEngine = {
  ...claudeCode,
  settings: { TARQUEN_WARM_LOCAL: '1' },
}

export const codex: RealEngine = {
  backend: 'codex',
  start: 'startCodexChat',
  connect(modelsUrl, home) {
    const settings = `
      model_provider = "here"
      # Codex fetches them from the internet.
      features.plugins = false

      [model_providers.here]
      name = "Models on this machine"
      base_url = "${modelsUrl}/v1"
      wire_api = "responses"
      request_max_retries = 0
      stream_max_retries = 0
    `
    mkdirSync(join(home, '.codex'))
    writeFileSync(join(home, '.codex/config.toml'), settings)
    return { TARQUEN_CODEX_BIN: programPath('codex') }
  },
  replaceLine: (file, old, line) => [
    codexTool(
      'apply_patch',
      `*** Begin Patch\n*** Update File: ${file}\n@@\n-${old}\n+${line}\n*** End Patch`,
    ),
  ],
  run: cmd =>
    codexTool('exec_command', { cmd, sandbox_permissions: 'require_escalated', justification: 'May I?' }),
  browse: (tool, input) => codexTool(`mcp__nuvro_browser__${tool}`, input),
}

/** Its models use their tools by writing scripts. */
export const codexTool = (name: string, input: string | object): Move => ({
  calls: 'exec',
  with: `text(await tools.${name}(${JSON.stringify(input)}))`,
})
