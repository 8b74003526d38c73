import chat from '../frame/chat.page.js?raw'
import type { Driver } from '../frame/driver'
import { showChatList } from '../frame/loading'
import { pageCode } from '../frame/pageCode'
import steps from './stopControl.page.js?raw'

/** Stop ends a running turn, and goes away. */
export const runStopControlSmoke: Driver = async run => {
  await showChatList(run)
  return run.inPage(pageCode(chat, steps)('stopTurn'))
}
