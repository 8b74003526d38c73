import { within } from '../../base/async/within'
import type { Driver } from '../frame/driver'
import { showChatList } from '../frame/loading'
import { pageCode } from '../frame/pageCode'
import steps from './receiptAction.page.js?raw'

const GRACE_MS = 5000

/** Tests the four actions of a turn's receipt. No engine runs: the lanes return a fixed reply. */
export const runReceiptActionSmoke: Driver = async run => {
  await showChatList(run)
  const { inPage, timeoutMs } = run
  const call = pageCode(steps)
  const prefix = run.knob('TITLE_PREFIX', 'Receipt Action Smoke')
  const result = await within(timeoutMs + GRACE_MS, inPage(call('takeEveryAction', prefix)))
  if (result) return result
  // A hanging page doesn't answer this either.
  const snapshot = await within(GRACE_MS, inPage(call('tellProgress')))
  return { ...snapshot, ok: false, error: 'receipt action smoke main timeout', timeoutMs }
}
