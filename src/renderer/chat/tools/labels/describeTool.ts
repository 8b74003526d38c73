import type { ToolUseBlock } from '../../../../types'
import type { ToolDescription } from '../../model/neighbours'
import { askQuestionChoices } from './askQuestion'
import { humanizeTool } from './humanizeTool'
import { planBrief } from './plan'
import { nuvroCliActivity } from './toolActivity'

/** What the card of a call shows. */
export function describeTool(block: ToolUseBlock): ToolDescription {
  const { tool, input } = block
  const plan = tool === 'ExitPlanMode' && planBrief(input)
  return {
    label: humanizeTool(block),
    cliActivity: nuvroCliActivity(tool, input),
    ...(tool === 'AskUserQuestion' && { choices: askQuestionChoices(input) }),
    ...(plan && { plan }),
  }
}
