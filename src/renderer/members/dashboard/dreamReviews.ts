/** Reviews of teammates' memories. They belong to the window: one goes on while its panel is closed. */
import { createStore } from 'zustand/vanilla'
import { messageOf } from '../../../lib/base/errors'
import type { MemberDreamReview } from '../../../types'

const INCOMPLETE = 'No complete review returned'

export type DreamReviewRun = { startedAt: number } & (
  | { status: 'running' }
  | { status: 'complete'; finishedAt: number; review: MemberDreamReview }
  | { status: 'failed'; finishedAt: number; error: string }
)

export const dreamReviewRuns = createStore<Record<string, DreamReviewRun | undefined>>(() => ({}))

export async function startDreamReview(
  key: string,
  run: () => Promise<{ ok: boolean; review?: MemberDreamReview; error?: string }>,
): Promise<void> {
  if (dreamReviewRuns.getState()[key]?.status === 'running') return
  const startedAt = Date.now()
  const set = (next: DreamReviewRun) => dreamReviewRuns.setState({ [key]: next })
  set({ status: 'running', startedAt })
  try {
    const { ok, review, error } = await run()
    if (!ok || !review) throw new Error(error)
    set({ status: 'complete', startedAt, finishedAt: Date.now(), review })
  } catch (error) {
    set({ status: 'failed', startedAt, finishedAt: Date.now(), error: messageOf(error, INCOMPLETE) })
  }
}
