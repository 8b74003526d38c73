import { basename } from 'node:path'
import chat from '../frame/chat.page.js?raw'
import type { Driver } from '../frame/driver'
import { showChatList } from '../frame/loading'
import { pageCode } from '../frame/pageCode'
import steps from './workingDirectory.page.js?raw'

/** Tests that a folder chosen from a chat opens as a project, at the top of the list. */
export const runWorkingDirectorySmoke: Driver = async run => {
  await showChatList(run)
  const folder =
    basename(run.knob('EXPECTED_CWD', run.env.TARQUEN_FAKE_PICK_DIRECTORY)) || 'selected-workspace'
  const title = run.knob('THREAD_TITLE', 'Working Directory Smoke')
  return run.inPage(pageCode(chat, steps)('chooseFolder', title, folder))
}
