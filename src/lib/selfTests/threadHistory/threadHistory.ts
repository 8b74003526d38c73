import type { Driver } from '../frame/driver'
import { showChatList } from '../frame/loading'
import { pageCode } from '../frame/pageCode'
import screen from '../frame/screen.page.js?raw'
import { sizeWindow } from '../frame/screenshot'
import steps from './threadHistory.page.js?raw'

/** Saved chats come back from the disk, archived ones only when asked for, and the sidebar keeps them while closed. */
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
