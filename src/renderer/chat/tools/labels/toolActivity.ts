/** The command lines among the tool calls of a chat, as far as they are one known command. */
import { cliActivity, savedCliActivity } from '../../../../lib/productCli/cliActivity'
import type { CliActivity, ToolCall } from '../../../../types'

/** Tools whose input is a command line. */
export const SHELL_TOOLS: ReadonlySet<string> = new Set([
  'Bash',
  'Shell',
  'shell',
  'execute',
  'local_shell',
  'exec_command',
  'functions.exec_command',
])

/** Other engines that a call asks are told as hand-offs, not here. */
export function nuvroCliActivity(tool: string | undefined, input: unknown): CliActivity | undefined {
  if (!tool || !SHELL_TOOLS.has(tool) || typeof input !== 'object' || !input) return
  const { command, cmd } = input as { command?: unknown; cmd?: unknown }
  const activity = cliActivity(command ?? cmd)
  return activity?.kind === 'engine' ? undefined : activity
}

/** Calls of earlier versions have nothing but their label. */
export const activityOf = ({ cliActivity: known, label }: ToolCall): CliActivity | undefined =>
  known ?? savedCliActivity(label)
