import chat from '../frame/chat.page.js?raw'
import type { Driver } from '../frame/driver'
import { showChatList } from '../frame/loading'
import { pageCode } from '../frame/pageCode'
import steps from './composerFocus.page.js?raw'

/** A reply that nobody serves any more offers Retry, and a click into the composer doesn't revive it. */
export const runComposerFocusSmoke: Driver = async run => {
  await showChatList(run)
  return run.inPage(pageCode(chat, steps)('focusComposer'))
}
