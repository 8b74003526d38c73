import { INTERRUPTED_NOTE } from '../frame/chat.page.js'
import { judged, need, one, showChats, shows, waitFor } from '../frame/steps.page.js'

/** Where earlier versions saved their single draft. The window imports it when it starts. */
const DRAFT_KEY = 'tarquen:active-turn-draft:v1'

/** @param {object} draft */
export async function leaveDraft(draft) {
  if (!(await waitFor(() => window.tarquen?.loadThread, 150)))
    return { ok: false, error: 'Tarquen bridge did not render' }
  localStorage.setItem(DRAFT_KEY, JSON.stringify(draft))
  return { ok: true }
}

/** @param {{ projectId: string, threadId: string, replyId: string, proofPath: string }} seeded */
export const seeReceiptRestored = ({ projectId, threadId, replyId, proofPath }) =>
  judged(1800, async () => {
    const load = async () => (await window.tarquen?.loadThread(projectId, threadId).catch(() => null)) ?? null

    const restored = await waitFor(async () => {
      showChats()
      one(`[data-thread-id="${CSS.escape(threadId)}"]:not(.sidebar-row-active)`)?.click()
      const { origin, statusLabel, receipt } = (await load())?.messages.find(({ id }) => id === replyId) ?? {}
      const { status, source, prompt = '', tool_events = [], files_changed = [], path } = receipt ?? {}
      const seen = {
        actionsVisible: one('[data-interrupted-actions="true"]') !== null,
        interruptedMarkerHidden: !shows(INTERRUPTED_NOTE),
        receiptVisible: one('[data-interrupted-receipt="true"]') !== null,
        draftCleared: localStorage.getItem(DRAFT_KEY) === null,
      }
      const holds = [
        ...Object.values(seen),
        origin === 'voice',
        statusLabel === 'voice interrupted',
        status === 'interrupted',
        source === 'voice_active_turn_draft',
        /voice self edit command/i.test(prompt),
        tool_events.length >= 2,
        files_changed.includes(proofPath),
        path,
      ].every(Boolean)
      return (
        holds && {
          interrupted: true,
          ...seen,
          receiptPath: path,
          filesChanged: files_changed,
          toolEventCount: tool_events.length,
        }
      )
    }, 200)
    return need(restored, 'voice interrupted receipt did not restore', {
      draft: localStorage.getItem(DRAFT_KEY) ?? '',
      thread: await load(),
    })
  })
