import type { Driver } from '../frame/driver'
import { showChatList } from '../frame/loading'
import { pageCode } from '../frame/pageCode'
import screen from '../frame/screen.page.js?raw'
import { sizeWindow } from '../frame/screenshot'
import steps from './threadHistory.page.js?raw'

/** Tests that saved chats return from the disk, archived ones only on request, and that a closed sidebar keeps them. */
export const runThreadHistorySmoke: Driver = async run => {
  await showChatList(run)
  await sizeWindow(run, 1280, 800)
  const startedAt = Date.now()
  const result = await run.inPage(
    pageCode(screen, steps)('browseHistory', {
      projectId: run.knob('PROJECT_ID', 'p_thread_history_smoke'),
      activeTitle: run.knob('ACTIVE_TITLE', 'History Smoke Active'),
      archivedTitle: run.knob('ARCHIVED_TITLE', 'History Smoke Archived'),
      needle: run.knob('ACTIVE_NEEDLE', 'history smoke active message from disk'),
      triesCommandCenter: run.knob('COMMAND_CENTER') !== '0',
    }),
  )
  return { ...result, elapsedMs: Date.now() - startedAt }
}
