import chat from '../frame/chat.page.js?raw'
import type { Driver } from '../frame/driver'
import { showChatList } from '../frame/loading'
import { pageCode } from '../frame/pageCode'
import steps from './stopControl.page.js?raw'

/** Tests that Stop ends a running turn, and then disappears. */
export const runStopControlSmoke: Driver = async run => {
  await showChatList(run)
  return run.inPage(pageCode(chat, steps)('stopTurn'))
}
