import type { ReceiptToolEvent, TarquenEvent } from '../../../types'
import { numberOf, recordOf, textOf } from '../../base/json/fields'

const FILE_TOOLS = new Map([
  ['edit', 'Edit'],
  ['write', 'Write'],
])

/** One tool step of a receipt as the pair of chat events that local engines tell of theirs. */
export function normalizeNuvro2Tool(
  step: ReceiptToolEvent,
  index: number,
): Record<'use' | 'result', TarquenEvent> {
  const id = `nuvro2_${index}`
  const operation = textOf(step.args?.type) || step.tool || 'tool'
  const { tool, input, content, is_error } =
    operation === 'bash' ? shellStep(step) : fileStep(operation, step)
  return {
    use: { type: 'assistant_blocks', blocks: [{ type: 'tool_use', tool, input, id }] },
    result: { type: 'tool_results', results: [{ type: 'tool_result', tool_use_id: id, content, is_error }] },
  }
}

function shellStep({ args, result }: ReceiptToolEvent) {
  const { stdout, stderr, error, status, outcome, ok, exit_code, exitCode } = recordOf(result)
  const hasFailed = status === 'error' || outcome === 'timeout' || ok === false
  return {
    tool: 'Bash',
    input: { command: args?.command },
    content: (textOf(stdout) + (textOf(stderr) || textOf(error))).slice(0, 6000),
    is_error: hasFailed || Boolean(error || numberOf(exit_code ?? exitCode)),
  }
}

const fileStep = (operation: string, { args, result }: ReceiptToolEvent) => ({
  tool: FILE_TOOLS.get(operation) ?? 'Read',
  input: { file_path: textOf(args?.path), ...args },
  content: JSON.stringify(result ?? {}).slice(0, 2000),
  is_error: false,
})
