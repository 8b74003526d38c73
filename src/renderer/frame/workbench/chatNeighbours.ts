/** What the chats of a window get from other areas. An area that comes later adds its entry. */
import type { ToolUseBlock } from '../../../types'
import type { Account } from '../../account/account'
import { type ChatNeighbours, noNeighbours } from '../../chat/model'
import { askQuestionChoices } from '../../chat/tools/labels/askQuestion'
import { humanizeTool } from '../../chat/tools/labels/humanizeTool'
import { planBrief } from '../../chat/tools/labels/plan'
import { nuvroCliActivity } from '../../chat/tools/labels/toolActivity'
import type { Engines } from '../../engines'

export const chatNeighbours = (account: Account, engines: Engines): Partial<ChatNeighbours> => ({
  engines,
  tools: { ...noNeighbours.tools, describe },
  receiptActions: { 'sign-in': async () => account.showSignIn(true) },
})

function describe(block: ToolUseBlock): ReturnType<ChatNeighbours['tools']['describe']> {
  const { tool, input } = block
  const plan = tool === 'ExitPlanMode' && planBrief(input)
  return {
    label: humanizeTool(block),
    cliActivity: nuvroCliActivity(tool, input),
    ...(tool === 'AskUserQuestion' && { choices: askQuestionChoices(input) }),
    ...(plan && { plan }),
  }
}
