import chat from '../frame/chat.page.js?raw'
import type { Driver } from '../frame/driver'
import { showChatList } from '../frame/loading'
import { pageCode } from '../frame/pageCode'
import { awaitKillBeforeExit } from '../killRecord'
import steps from './agentActivity.page.js?raw'

/** Tests that the team's view shows a running turn and the message queued behind it, and can end both. */
export const runAgentActivitySmoke: Driver = async run => {
  await showChatList(run)
  awaitKillBeforeExit(run, 'AGENT_ACTIVITY')
  return run.inPage(pageCode(chat, steps)('endActivity', { inTeamHub: run.knob('TEAM_HUB') !== '0' }))
}
