/**
 * Turns the day's pains into work for their owners, and follows each through review and landing until the logs prove it
 * gone, with no person in between. It has no timer, as the pain finder calls it, and no state in memory.
 */
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { type Holder, holderHasDied, withLock } from '../../base/files/lock'
import type { JudgeContext } from '../finder/analysis'
import type { PainReport } from '../finder/report'
import { painFiles } from '../painFiles'
import { closeLoops } from './closing'
import type { CodeHost } from './codeHost'
import { fileEligible, moveStuck } from './filing'
import { type HandoffState, isOpen, openHandoffState, STEP_IN_KINDS } from './handoffState'
import { createHistory } from './history'
import { judgeHandoff } from './judgement'
import type { Pass } from './pass'
import { syncPullRequests } from './pullRequests'
import { checkRevisions } from './stepIns'
import { type CallOutcome, type LoopSummary, type PassEvents, summarize } from './summary'
import type { TaskTool } from './taskTool'

const LOCK_STALE_MS = 600_000

export interface PainHandoffNeeds {
  dataFolder: string
  resolveTeamRoot: () => Promise<string | null>
  tasks: TaskTool
  codeHost: CodeHost
  agentCommitEmail: string
  now?: () => number
}

export type PainHandoff = ReturnType<typeof createPainHandoff>

export function createPainHandoff(needs: PainHandoffNeeds) {
  const { resolveTeamRoot, tasks, codeHost, agentCommitEmail, now = Date.now } = needs
  const files = painFiles(needs.dataFolder)
  const inTurn = createKeyedQueue()

  const load = async () => (await openHandoffState(files.handoffs, now())).state
  const summary = async (outcome?: CallOutcome) => summarize(await load(), now(), outcome)

  /**
   * Changes are queued, in this process and among all copies. If one fails before its `save`, the file stays unchanged.
   */
  function change(work: (state: HandoffState, save: () => Promise<void>) => Promise<CallOutcome>) {
    const isStale = (holder: Holder) => holderHasDied(holder) || holder.ageMs > LOCK_STALE_MS
    return inTurn('', async (): Promise<LoopSummary> => {
      const held = await withLock(files.handoffLock, { isStale }, async lock => {
        // Waiting for tools may take longer than a lock is valid.
        const renewal = setInterval(() => lock.renew().catch(() => {}), LOCK_STALE_MS / 4).unref()
        try {
          const { state, save } = await openHandoffState(files.handoffs, now())
          return summarize(state, now(), await work(state, save))
        } finally {
          clearInterval(renewal)
        }
      })
      return held.acquired ? held.value : summary({ skipped: 'another app instance holds the handoff lock' })
    })
  }

  /** Null if this machine has no checkout of the team's. */
  async function beginPass(state: HandoffState, events: PassEvents): Promise<Pass | null> {
    const root = await resolveTeamRoot()
    if (!root) return null
    const history = createHistory(files.history, state, now)
    return { root, state, events, history, tasks: tasks(root), codeHost, agentCommitEmail, now }
  }

  const singleStep = (events: PassEvents, step: (pass: Pass) => Promise<void>) =>
    change(async (state, save) => {
      const pass = await beginPass(state, events)
      if (!pass) return { teamRoot: null }
      await step(pass)
      await save()
      return { run: pass.events }
    })

  const nothingYet = (): PassEvents => ({ prLookup: null, reviewsRouted: [], proven: [], reopened: [] })

  return {
    load,
    summary: () => summary(),

    /** The daily pass. Proven and moved handoffs come first, as they make room for new ones. */
    afterReport(report: PainReport, judge: JudgeContext & { dryRun?: boolean }) {
      if (judge.dryRun) return summary({ dryRun: true })
      return change(async (state, save) => {
        const pass = await beginPass(state, nothingYet())
        if (!pass) return { teamRoot: null, skipped: 'no team checkout found' }
        await syncPullRequests(pass)
        await checkRevisions(pass)
        await closeLoops(pass, judge, Date.parse(report.generatedAt))
        await moveStuck(pass)
        await fileEligible(pass, report, judge)
        await save()
        return { teamRoot: pass.root, run: pass.events }
      })
    },

    /** The hourly pass. Runs no command if no handoff is open. */
    sync: () =>
      change(async (state, save) => {
        const pass = state.handoffs.some(isOpen) && (await beginPass(state, nothingYet()))
        if (!pass) return {}
        await syncPullRequests(pass)
        await moveStuck(pass)
        await save()
        return { run: pass.events }
      }),

    closeChecked: (ids: string[], judge: JudgeContext) =>
      singleStep({ proven: [], reopened: [] }, pass => closeLoops(pass, judge, now(), ids)),

    refill: (report: PainReport, judge: JudgeContext) =>
      singleStep({}, pass => fileEligible(pass, report, judge)),

    /** Judges any handoff, landed or not, and changes nothing. */
    async verify(id: string, judge: JudgeContext & { nowMs?: number }) {
      const handoff = (await load()).handoffs.find(known => known.id === id)
      if (!handoff) return { ok: false, reasons: [`no handoff ${id}`] }
      const judgement = await judgeHandoff(handoff, judge, judge.nowMs ?? now(), { hasDeadline: false })
      return { ...judgement, ok: judgement.outcome === 'proven' }
    },

    /**
     * For a person's action that no pass can detect. `ref` is a handoff's id or the number of one of its pull requests.
     */
    recordStepIn: ({ ref = '', note, ...given }: { ref?: string; kind: string; note?: string }) =>
      change(async (state, save) => {
        const kind = STEP_IN_KINDS.find(known => known === given.kind)
        if (!kind) throw new Error(`kind must be one of ${STEP_IN_KINDS.join(', ')}`)
        const pr = Number(/^#?(\d+)$/.exec(ref)?.[1])
        const handoff = state.handoffs.find(
          ({ id, prs }) => id === ref || prs.some(({ number }) => number === pr),
        )
        const source = `manual:${ref || 'unlinked'}:${state.handoffs.length}:${now()}`
        const detail = note || `operator recorded a ${kind} step-in`
        await createHistory(files.history, state, now).addStepIn(handoff, { kind, source }, detail)
        await save()
        return {}
      }),
  }
}
