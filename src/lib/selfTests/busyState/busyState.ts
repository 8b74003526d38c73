import chat from '../frame/chat.page.js?raw'
import type { Driver } from '../frame/driver'
import { showChatList } from '../frame/loading'
import { pageCode } from '../frame/pageCode'
import { awaitKillBeforeExit } from '../killRecord'
import steps from './busyState.page.js?raw'

/** Tests that two quick messages during a turn both wait, and that neither reaches the busy engine. */
export const runBusyStateSmoke: Driver = async run => {
  await showChatList(run)
  awaitKillBeforeExit(run, 'BUSY_STATE')
  return run.inPage(pageCode(chat, steps)('queueTwice'))
}
