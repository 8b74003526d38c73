/** What the board's buttons do. The host sends the requests; the results of the presses are kept here. */
import { createStore } from 'zustand/vanilla'
import { count } from '../../../lib/base/lists'
import { withMember, without, withoutMember } from '../../../lib/base/records'
import type { TeamHubSimRow } from '../../../lib/teamHub/model'
import type { Result } from '../../../types'
import { plainErrorText } from '../../ui/plainErrorText'
import type { MemberRowAction } from '../board/rowWords'
import { type MemberActions, ONE_JOB_SECONDS } from '../state/memberActions'
import {
  type MemberReviewEvent,
  type MemberReviewState,
  memberReviewReducer,
  type TeamAction,
  type TeamBatchEvent,
  type TeamBatchState,
  teamBatchActionReducer,
} from './reducers'
import { beginNotice, endNotice, NOBODY_TO, operateNotice } from './teamNotices'
import { WAKE_CHOICES, type WakeChoice } from './wakeChoices'

/** Each member runs an engine on this computer. */
const TEAM_BATCH_CAP = 4

export interface BoardHost {
  actions: MemberActions
  onLoopCadenceControl(action: 'pause' | 'resume'): Promise<void>
  onPrepareMember(actorId: string): Promise<unknown>
  onFocusMember(actorId: string): void
  /** Members whose loop runs, as far as known. */
  awakeActorIds(): ReadonlySet<string>
}

export interface BoardState {
  rowActions: Record<string, MemberRowAction>
  batch: TeamBatchState
  review: MemberReviewState
  alwaysOnBusy: ReadonlySet<string>
  wakeChoice: WakeChoice
}

export type BoardControls = ReturnType<typeof createBoardControls>

export const isAwake = (
  row: TeamHubSimRow & { isLoopRunning?: boolean },
  awake: ReadonlySet<string>,
): boolean => awake.has(row.actorId) || row.alwaysOn?.on === true || row.isLoopRunning === true

/** True for a local member whose contract lets it work unwatched. A wake needs only the person's word. */
export const canWork = ({ source, canExecute }: TeamHubSimRow): boolean =>
  source === 'local' && canExecute !== false

/** The members among the rows, by what can be done with them. */
export function sortTeam(rows: readonly TeamHubSimRow[], awakeIds: ReadonlySet<string>) {
  const visible = rows.filter(row => row.actorKind === 'member' && row.source)
  const operable = visible.filter(canWork)
  const backendOnly = count(visible, row => row.source === 'backend')
  return {
    visible,
    operable,
    awake: visible.filter(row => isAwake(row, awakeIds)),
    sleepy: visible.filter(row => row.source === 'local' && !isAwake(row, awakeIds)),
    backendOnly,
    contractBlocked: visible.length - operable.length - backendOnly,
  }
}

export function createBoardControls({ actions, ...host }: BoardHost) {
  const state = createStore<BoardState>(() => ({
    rowActions: {},
    batch: { kind: 'idle', notice: '', pending: [] },
    review: { kind: 'ready', cleared: new Set(), pending: [] },
    alwaysOnBusy: new Set(),
    wakeChoice: WAKE_CHOICES[0]!,
  }))
  const sleeping = new Set<string>()
  let attempts = 0
  const wakeOptions = () => state.getState().wakeChoice.options
  const onBatch = (event: TeamBatchEvent) =>
    state.setState(({ batch }) => ({ batch: teamBatchActionReducer(batch, event) }))
  const onReview = (event: MemberReviewEvent) =>
    state.setState(({ review }) => ({ review: memberReviewReducer(review, event) }))

  const show = (actorId: string, kind: MemberRowAction['state'], label: string) =>
    state.setState(({ rowActions }) => ({
      rowActions: { ...rowActions, [actorId]: { state: kind, label, updatedAt: Date.now() } },
    }))

  function forgetRowAction(actorId: string, ...kinds: MemberRowAction['state'][]): void {
    const { rowActions } = state.getState()
    if (kinds.some(kind => kind === rowActions[actorId]?.state))
      state.setState({ rowActions: without(rowActions, actorId) })
  }

  async function startMemberFromBoard({ actorId }: TeamHubSimRow, alreadyAwake: boolean): Promise<void> {
    const { phrase, options } = state.getState().wakeChoice
    if (alreadyAwake) return show(actorId, 'working', `Awake ${phrase}`)
    try {
      show(actorId, 'working', `Waking ${phrase}`)
      await succeeded(actions.wakeMember(actorId, options))
      if (!sleeping.has(actorId)) show(actorId, 'working', `Awake ${phrase}`)
    } catch (error) {
      show(actorId, 'failed', plainErrorText(error, 'Could not start'))
    }
  }

  async function acceptMemberReviewFromBoard(row: TeamHubSimRow): Promise<void> {
    const { actorId, reviewGate: gate } = row
    if (!gate) return
    const resumeAlive = isAwake(row, host.awakeActorIds())
    await answerReview(actorId, 'Could not accept', async () => {
      const { resumed = resumeAlive } = await succeeded(
        actions.acceptMemberReviewAndResume(actorId, gate, { resumeAlive, wakeOpts: wakeOptions() }),
      )
      if (resumed) show(actorId, 'working', `+${gate.suggestedValue} REP · back on mission.`)
      else show(actorId, 'paused', `+${gate.suggestedValue} REP · tap Wake for next run.`)
    })
  }

  async function passMemberReviewFromBoard({ actorId, reviewGate: gate }: TeamHubSimRow): Promise<void> {
    if (!gate) return
    await answerReview(actorId, 'Could not pass', async () => {
      await succeeded(actions.passMemberReview(actorId, gate))
      show(actorId, 'paused', 'Passed · tap Wake for another move.')
    })
  }

  async function answerReview(actorId: string, failure: string, answer: () => Promise<void>): Promise<void> {
    const attempt = ++attempts
    onReview({ type: 'begin', attempt, actorId })
    try {
      await host.onPrepareMember(actorId)
      host.onFocusMember(actorId)
      await answer()
      onReview({ type: 'answered', attempt, actorId })
    } catch (error) {
      show(actorId, 'failed', plainErrorText(error, failure))
    } finally {
      onReview({ type: 'finish', attempt, actorId })
    }
  }

  async function stopWorkFromBoard({
    actorId,
    actorKind,
  }: Pick<TeamHubSimRow, 'actorId' | 'actorKind'>): Promise<void> {
    if (actorKind !== 'member') return
    sleeping.add(actorId)
    try {
      await host.onPrepareMember(actorId)
      show(actorId, 'sleeping', 'Sleeping…')
      await succeeded(actions.stopWork(actorId))
      show(actorId, 'paused', 'Asleep')
    } catch (error) {
      show(actorId, 'failed', plainErrorText(error, 'Could not pause'))
    } finally {
      sleeping.delete(actorId)
    }
  }

  async function runTeamBatchAction(
    action: TeamAction,
    rows: readonly TeamHubSimRow[],
    isLoopPaused: boolean,
  ): Promise<void> {
    const team = sortTeam(rows, host.awakeActorIds())
    const members = {
      wake: team.sleepy,
      sleep: team.awake,
      operate: team.operable.slice(0, TEAM_BATCH_CAP),
    }[action].map(({ actorId }) => actorId)
    const changesCadence = action === (isLoopPaused ? 'wake' : 'sleep')
    if (members.length === 0 && !changesCadence) return onBatch({ type: 'notice', notice: NOBODY_TO[action] })

    const attempt = ++attempts
    const tell = (notice: string) => onBatch({ type: 'notice', attempt, notice })
    let failed = false
    onBatch({ type: 'begin', attempt, action })
    tell(beginNotice(action, members.length, changesCadence))
    try {
      if (changesCadence) await host.onLoopCadenceControl(isLoopPaused ? 'resume' : 'pause')
      if (action === 'operate') {
        const oneJob = { maxWallSeconds: ONE_JOB_SECONDS }
        return tell(
          operateNotice(await Promise.allSettled(members.map(id => actions.runMemberTick(id, oneJob))), team),
        )
      }
      let unpaid = 0
      for (const id of members) {
        const answer = await (action === 'wake'
          ? actions.wakeMember(id, wakeOptions())
          : actions.stopWork(id))
        // This one's limit says nothing of the others.
        if (answer.code === 'budget_exceeded') unpaid++
        else if (!answer.ok) throw new Error(answer.error)
      }
      tell(endNotice(action, members.length - unpaid, { changedCadence: changesCadence, unpaid }))
    } catch (error) {
      failed = true
      tell(plainErrorText(error, `Could not ${action} the team. Try again.`))
    } finally {
      onBatch({ type: 'finish', attempt, failed })
    }
  }

  async function setAlwaysOn(actorId: string, on: boolean): Promise<void> {
    state.setState(({ alwaysOnBusy }) => ({ alwaysOnBusy: withMember(alwaysOnBusy, actorId) }))
    if ((await (on ? actions.keepWorking : actions.putToSleep)(actorId)).ok)
      forgetRowAction(actorId, 'paused', 'failed', 'working')
    state.setState(({ alwaysOnBusy }) => ({ alwaysOnBusy: withoutMember(alwaysOnBusy, actorId) }))
  }

  return {
    state,
    startMemberFromBoard,
    acceptMemberReviewFromBoard,
    passMemberReviewFromBoard,
    stopWorkFromBoard,
    runTeamBatchAction,
    setAlwaysOn,
    forgetRowAction,
    chooseWake: (wakeChoice: WakeChoice) => state.setState({ wakeChoice }),
    pruneReviews: (rows: readonly TeamHubSimRow[]) => onReview({ type: 'prune', rows }),
  }
}

async function succeeded<Answer extends Result>(request: Promise<Answer>): Promise<Answer> {
  const answer = await request
  if (!answer.ok) throw new Error(answer.error)
  return answer
}
