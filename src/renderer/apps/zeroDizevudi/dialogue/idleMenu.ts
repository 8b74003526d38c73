import { ENGINES } from '../../../../lib/apps/zeroDizevudi/engines'
import type { CampaignsState } from '../model/campaigns'
import type { Lab } from '../model/lab'
import {
  type Conversation,
  clearStuckConversation,
  engineConversation,
  keepGoingConversation,
  pauseConversation,
  runTestConversation,
  stopCampaignConversation,
  townLabConversation,
} from './conversations'
import type { DialogueChoice } from './dialogue'
import { looksStuck } from './statusLine'

export type IdleEntry = DialogueChoice & { action: () => void }

/** The person's possible actions, the most urgent first. */
export function idleMenu(lab: Lab, state: CampaignsState, showTurn: () => void): IdleEntry[] {
  const { status, rows, display } = state
  const { view } = display
  if (status?.ok === false || (!view && display.message))
    return [{ label: 'Try again', action: () => void lab.campaigns.open() }]
  if (!view)
    return rows?.length === 0
      ? [{ label: 'Start a campaign', sub: 'One question, one test, a small team', action: lab.newCampaign }]
      : []

  const entry = (label: string, sub: string, conversation: Conversation): IdleEntry => ({
    label,
    sub,
    action: () => lab.converse(conversation),
  })
  const nextRun = state.nextRun ?? { engine: view.engine, shifts: view.shifts }
  const engine = `${ENGINES.get(nextRun.engine)}${nextRun.shifts ? ', in shifts' : ''}`
  const chooseEngine = engineConversation(nextRun => lab.campaigns.state.setState({ nextRun }))
  const isOpen = view.campaign.state !== 'done'

  return [
    view.turn.length > 0 && { label: 'Your turn', sub: `${view.turn.length} waiting`, action: showTurn },
    looksStuck(view) && entry('Clear the stuck mission', 'Its run has ended', clearStuckConversation),
    isOpen && !view.working && entry('Keep going', 'More missions', keepGoingConversation(nextRun)),
    isOpen && view.working && entry('Pause', 'Hold the work', pauseConversation),
    entry('Run the test', 'See where we stand', runTestConversation),
    isOpen && entry('Engine', engine, chooseEngine),
    entry('Town lab', 'Show this lab in town', townLabConversation),
    isOpen && entry('Stop the campaign', 'Closes it for good', stopCampaignConversation),
  ].filter(item => item !== false)
}
