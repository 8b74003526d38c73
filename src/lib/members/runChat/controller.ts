/**
 * Tells a member's runs in its desk: one card for each, which fills in while the run works, and between runs a line that
 * says when the next one comes. The main process writes them, so they go on without a window. Whoever starts a run
 * passes on what its process says and how it ends.
 */
import type { MemberOperateProgress, Message } from '../../../types'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { recordOf, textOf } from '../../base/json/fields'
import { startFailureReason } from '../../chat/startFailure'
import type { DeskEdit } from '../desk/deskEdit'
import { cardEdit, nextRunEdit, waitKeyOf } from './deskEdits'
import { memberNextRunText, type NextRun } from './nextRunText'
import { type MemberRunOutcome, memberRunFinalOutcome, type RunEnd } from './outcome'
import { memberRunCardMessage, settleOrphanMemberRunCards } from './runCard'
import { applyMemberRunProgress, createMemberRunState, type MemberRunState, type RunStart } from './runState'

const WRITE_THROTTLE_MS = 1200
const ERROR_LINES_KEPT = 60

type Edit = (stored: Message[]) => DeskEdit | null

export interface MemberRunChatNeeds {
  /** Answers nothing when it wrote nothing. */
  updateThread: (root: string, slug: string, edit: Edit) => Promise<unknown>
  now?: () => number
  formatTime?: (time: number) => string
  throttleMs?: number
  setTimer?: (due: () => void, delayMs: number) => NodeJS.Timeout
  clearTimer?: (timer: NodeJS.Timeout) => void
}

interface Desk {
  root: string
  slug: string
}

interface Run {
  root: string
  state: MemberRunState
  scheduledWrite?: NodeJS.Timeout
  lastWrite?: Promise<unknown>
}

export type MemberRunChat = ReturnType<typeof createMemberRunChatController>

export function createMemberRunChatController(needs: MemberRunChatNeeds) {
  const { updateThread, now = Date.now, formatTime, throttleMs = WRITE_THROTTLE_MS } = needs
  const { setTimer = setTimeout, clearTimer = clearTimeout } = needs
  if (typeof updateThread !== 'function') throw new TypeError('updateThread is required')

  const runs = new Map<string, Run>()
  const inTurn = createKeyedQueue<Run>()
  // From the clock, so that what is written after a restart outranks what an earlier process stored.
  let seq = now()
  const takeSeq = () => ++seq

  /** True when it wrote. A desk that can't be written must not end a run; the next write carries the news. */
  async function editDesk({ root, slug }: Desk, edit: Edit): Promise<boolean> {
    try {
      return Boolean(await updateThread(root, slug, edit))
    } catch {
      return false
    }
  }

  async function writeCard(run: Run): Promise<void> {
    const { root, state } = run
    if (run.scheduledWrite) clearTimer(run.scheduledWrite)
    run.scheduledWrite = undefined
    state.seq = takeSeq()
    const card = memberRunCardMessage(state)
    run.lastWrite = inTurn(run, () =>
      editDesk({ root, slug: state.slug }, stored => cardEdit(stored, state.slug, card)),
    )
    await run.lastWrite
  }

  function liveRun(runId: string): Run | undefined {
    const run = runs.get(runId)
    return run?.state.finishedAt === null ? run : undefined
  }

  const liveRunsOf = (root: string, slug: string) =>
    [...runs.values()].filter(
      run => run.root === root && run.state.slug === slug && run.state.finishedAt === null,
    )

  return {
    runStarted({ root, startedAt = now(), ...start }: RunStart & { root: string }): Promise<void> {
      const run = { root, state: createMemberRunState({ ...start, startedAt }) }
      runs.set(start.runId, run)
      return writeCard(run)
    },

    /** True when the card changed. Changes that follow each other closely share one write. */
    runProgress(runId: string, progress: MemberOperateProgress | null): boolean {
      const run = liveRun(runId)
      if (!run || !applyMemberRunProgress(run.state, progress, now())) return false
      run.scheduledWrite ??= setTimer(() => writeCard(run), throttleMs).unref()
      return true
    },

    /** A line of the run's error output, or why it could not be launched. */
    runError(runId: string, line: string): void {
      const state = liveRun(runId)?.state
      if (!state || !line.trim()) return
      state.errorLines = [...state.errorLines, line].slice(-ERROR_LINES_KEPT)
      const reason = startFailureReason(state.errorLines.join('\n'))
      state.errorLine = reason.line
      state.errorFix = reason.fix
    },

    markStoppedByPerson(root: string, slug: string): void {
      for (const { state } of liveRunsOf(root, slug)) state.stoppedByPerson = true
    },

    activeRunFor: (root: string, slug: string): string | null =>
      liveRunsOf(root, slug)[0]?.state.runId ?? null,

    async runClosed(
      runId: string,
      end: Pick<RunEnd, 'code' | 'signal' | 'receipt' | 'isLoop'> = {},
    ): Promise<MemberRunOutcome | null> {
      const run = liveRun(runId)
      if (!run) return null
      const finishedAt = now()
      const { startedAt, stoppedByPerson, errorLine, errorFix } = run.state
      const durationMs = finishedAt - startedAt
      const outcome = memberRunFinalOutcome({ ...end, durationMs, stoppedByPerson, errorLine, errorFix })
      run.state = {
        ...run.state,
        finishedAt,
        updatedAt: finishedAt,
        status: outcome.status,
        statusLabel: outcome.statusLabel,
        summary: outcome.text,
        receiptFinishedAt: textOf(recordOf(end.receipt).finished_at) || null,
        failureReason: outcome.failureReason ?? '',
        waitKey: waitKeyOf(outcome),
      }
      await writeCard(run)
      runs.delete(runId)
      return outcome
    },

    /** The text that was written; null when nothing was. */
    async postNextRun(next: Desk & NextRun): Promise<string | null> {
      const { slug, outcome, off } = next
      const text = memberNextRunText(next, formatTime)
      const wrote = await editDesk(next, stored =>
        nextRunEdit(stored, { slug, outcome, off, text, now: now(), takeSeq }),
      )
      return wrote ? text : null
    },

    /** How many cards were ended. */
    async settleOrphans(desk: Desk & { isActive?: (runId: string) => boolean }): Promise<number> {
      const { slug, isActive = runId => runs.has(runId) } = desk
      let count = 0
      const wrote = await editDesk(desk, stored => {
        const { messages, settled } = settleOrphanMemberRunCards(stored, { slug, isActive, now: now() })
        count = settled.length
        return count > 0 ? { messages, upserted: settled, removedIds: [] } : null
      })
      return wrote ? count : 0
    },

    async flush(): Promise<void> {
      await Promise.all([...runs.values()].map(run => (run.scheduledWrite ? writeCard(run) : run.lastWrite)))
    },
  }
}
