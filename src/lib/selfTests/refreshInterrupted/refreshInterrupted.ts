import chat from '../frame/chat.page.js?raw'
import type { Driver } from '../frame/driver'
import { reloadPage } from '../frame/loading'
import { pageCode } from '../frame/pageCode'
import { awaitKillBeforeExit } from '../killRecord'
import steps from './refreshInterrupted.page.js?raw'

/** Tests that a reload during a turn leaves a reply that can be retried, and no draft. */
export const runRefreshInterruptedSmoke: Driver = async run => {
  const call = pageCode(chat, steps)
  const reload = () => reloadPage(run.window.webContents, { ignoreCache: true })
  awaitKillBeforeExit(run, 'REFRESH_INTERRUPTED')
  await run.inPage(call('beginWithChats'))
  await reload()

  const startResult = await run.inPage(call('beginTurn'))
  if (!startResult.ok) return { ok: false, startResult }
  await reload()
  const restoreResult = await run.inPage(call('seeTurnRestored'))
  return { ok: restoreResult.ok, startResult, restoreResult }
}
