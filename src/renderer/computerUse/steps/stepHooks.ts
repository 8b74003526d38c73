/** Makes every call of the computer tool a step of its reply. */
import type { Message, ToolUseBlock } from '../../../types'
import { TOOL_NAME } from '../../../types/computerUse'
import { replaceCall } from '../../chat/model/assembly/toolParts'
import { keepScreenshot } from '../../chat/tools/computer/screenshots'
import { computerStepFromInput, parseComputerResult } from './computerStep'
import { computerStepLabel } from './stepLabel'

export function describeTool({ tool, input }: ToolUseBlock) {
  if (tool !== TOOL_NAME) return
  const computer = computerStepFromInput(input)
  return { computer, label: computerStepLabel(computer) }
}

export function recordComputerResult(
  message: Message,
  toolUseId: string | undefined,
  content: unknown,
  hasFailed = false,
): Message {
  const calls = message.toolCalls ?? []
  const open = calls.filter(({ computer }) => computer && !computer.finished)
  const named = toolUseId && open.find(({ id }) => id === toolUseId || id?.startsWith(`${toolUseId}#`))
  const isUnmistakable = open.length === 1 && (!toolUseId || toolUseId === TOOL_NAME)
  const call = isUnmistakable ? open[0] : named || undefined
  if (!call?.computer) return message

  const { shot, ...result } = parseComputerResult(content)
  const ok = !hasFailed && (result.ok ?? !(result.refused || result.error))
  const computer = { ...call.computer, finished: true, ...result, ok }
  if (shot) {
    // Another reply may have a call of the same id.
    computer.shotId = `${message.id}/${call.id ?? `${TOOL_NAME}-${calls.indexOf(call)}`}`
    keepScreenshot(computer.shotId, shot)
  }
  return replaceCall(message, call, { ...call, computer, done: true, label: computerStepLabel(computer) })
}
