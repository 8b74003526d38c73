/** What the person can choose for a Codex chat, and how an app server is told. */
import type { CodexSpeedMode } from '../../../types'
import { oneOf, trimmedTextOf } from '../../base/json/fields'
import { PATIENT_TIMEOUT_MS } from '../../security/engineQuestions'
import type { McpServer } from '../neighbours'

export const CODEX_REASONING_EFFORTS = ['low', 'medium', 'high', 'xhigh'] as const
export const CODEX_SPEED_MODES = ['standard', 'fast', 'ultrafast'] as const satisfies CodexSpeedMode[]

export type CodexReasoningEffort = (typeof CODEX_REASONING_EFFORTS)[number]

/** What an app server is started with. A chat that changes any of it needs another one. */
export interface CodexSettings {
  cwd: string
  model: string
  reasoningEffort: CodexReasoningEffort
  speedMode: CodexSpeedMode
  /** See `foreignFolderArguments`. */
  folderArguments: string[]
  /** See `EnginePrograms`. */
  programsLeftOut: string
}

export const normalizeCodexReasoningEffort = (value: unknown): CodexReasoningEffort =>
  oneOf(CODEX_REASONING_EFFORTS, trimmedTextOf(value)) ?? 'medium'

export const normalizeCodexSpeedMode = (value: unknown): CodexSpeedMode =>
  oneOf(CODEX_SPEED_MODES, trimmedTextOf(value)) ?? 'standard'

/** Everything is told by arguments: the person's own Codex configuration is never written to. */
export function appServerArguments(settings: CodexSettings, toolServers: McpServer[] = []): string[] {
  return [
    'app-server',
    ...localCodexConfigArgs(settings),
    ...settings.folderArguments,
    ...agentBrowserCodexConfigArgs(toolServers),
    ...['--listen', 'stdio://'],
  ]
}

function localCodexConfigArgs({ model, reasoningEffort, speedMode }: CodexSettings): string[] {
  return [
    ...override('model', model),
    ...override('model_reasoning_effort', reasoningEffort),
    ...(speedMode === 'standard' ? [] : override('service_tier', speedMode)),
  ]
}

const agentBrowserCodexConfigArgs = (toolServers: McpServer[]): string[] =>
  toolServers.flatMap(({ name, command, args, env }) => [
    ...override(`mcp_servers.${name}.command`, command),
    ...override(`mcp_servers.${name}.args`, args),
    // Codex would ask about every call in a form that no window shows. What needs the person's word asks for it itself.
    ...override(`mcp_servers.${name}.default_tools_approval_mode`, 'approve'),
    ...override(`mcp_servers.${name}.tool_timeout_sec`, PATIENT_TIMEOUT_MS / 1000),
    ...env.flatMap(variable => override(`mcp_servers.${name}.env.${variable.name}`, variable.value)),
  ])

/** Codex reads the value as TOML, in which texts and lists of texts look as in JSON. */
export const override = (name: string, value: string | number | string[]): string[] => [
  '-c',
  `${name}=${JSON.stringify(value)}`,
]
