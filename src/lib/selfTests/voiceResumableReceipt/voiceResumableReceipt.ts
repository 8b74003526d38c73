import { readFile } from 'node:fs/promises'
import { within } from '../../base/async/within'
import { listOf, recordOf, textOf } from '../../base/json/fields'
import chat from '../frame/chat.page.js?raw'
import { type Driver, failureOf, type Result, type SelfTestRun } from '../frame/driver'
import { type LoadFailure, reloadPage, showChatList } from '../frame/loading'
import { pageCode } from '../frame/pageCode'
import { cutOffDraft, PROOF_PATH, REPLY_ID } from './cutOffDraft'
import steps from './voiceResumableReceipt.page.js?raw'

const RELOAD_PATIENCE_MS = 15_000

/** Tests that a spoken turn interrupted by a reload returns with Retry and a receipt on the disk. */
export const runVoiceResumableReceiptSmoke: Driver = async run => {
  await showChatList(run)
  const call = pageCode(chat, steps)
  const place = {
    projectId: run.knob('PROJECT_ID', 'p_voice_resumable_receipt_smoke'),
    threadId: run.knob('THREAD_ID', 't_voice_resumable_receipt_smoke'),
    projectPath: run.knob('PROJECT_PATH', run.appPath),
  }
  const seeded = await run.inPage(call('leaveDraft', cutOffDraft(place, Date.now())))
  if (!seeded.ok) return seeded
  const reloaded = await reload(run)
  if (!reloaded.ok) return reloaded
  const restored = await run.inPage(
    call('seeReceiptRestored', { ...place, replyId: REPLY_ID, proofPath: PROOF_PATH }),
  )
  if (!restored.ok) return restored
  return { ...restored, ...(await judgeReceiptFile(textOf(restored.receiptPath)).catch(failureOf)) }
}

async function reload({ window, timeoutMs }: SelfTestRun): Promise<Result> {
  const loaded = reloadPage(window.webContents, { ignoreCache: true }).then(
    () => ({ ok: true }),
    ({ details }: LoadFailure) => ({ ok: false, error: 'voice resumable receipt reload failed', ...details }),
  )
  const outcome = await within(Math.min(timeoutMs, RELOAD_PATIENCE_MS), loaded)
  return outcome ?? failureOf('voice resumable receipt reload did not finish')
}

async function judgeReceiptFile(path: string): Promise<Result> {
  const { status, source, files_changed, tool_events } = recordOf(JSON.parse(await readFile(path, 'utf8')))
  const [files, toolEventCount] = [listOf(files_changed), listOf(tool_events).length]
  return {
    ok:
      status === 'interrupted' &&
      source === 'voice_active_turn_draft' &&
      toolEventCount >= 2 &&
      files.includes(PROOF_PATH),
    receiptExists: true,
    receiptStatus: status,
    receiptSource: source,
    receiptFilesChanged: files,
    receiptToolEventCount: toolEventCount,
  }
}
