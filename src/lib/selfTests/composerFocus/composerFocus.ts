import chat from '../frame/chat.page.js?raw'
import type { Driver } from '../frame/driver'
import { showChatList } from '../frame/loading'
import { pageCode } from '../frame/pageCode'
import steps from './composerFocus.page.js?raw'

/** Tests that an abandoned reply offers Retry, and that clicking into the composer doesn't revive it. */
export const runComposerFocusSmoke: Driver = async run => {
  await showChatList(run)
  return run.inPage(pageCode(chat, steps)('focusComposer'))
}
