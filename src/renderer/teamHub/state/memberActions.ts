/** What the person can do to a member, from any view of the team. Nothing rejects: each shows and answers how it went. */
import type { Bridge } from '../../../../bridge/page'
import { refuse } from '../../../lib/base/answers'
import { messageOf } from '../../../lib/base/errors'
import { endedByPerson } from '../../../lib/members/workCard/cardEvents'
import type { TeamHubMemberReviewGate } from '../../../lib/teamHub/model'
import type {
  MemberOperateResult,
  MissionRunOptions,
  ProjectMemberAlwaysOnState,
  Result,
} from '../../../types'
import { type DeskThreads, deskThreadsOf } from '../../chat/desks/deskThreads'
import { documentsOf } from '../../docs'
import type { Navigation } from '../../frame/navigation/navigation'
import { perWindow } from '../../frame/workbench/perWindow'
import { type MemberStream, memberStreamOf } from '../../members/memberStream'
import { pinShownModel } from '../../members/pinShownModel'
import type { Projects } from '../../projects/projects'
import { confirmAutonomy } from '../../security/confirmAutonomy'
import { parseActorId } from './actorId'
import { type MemberRuns, memberRunsOf } from './memberRuns'
import { type TeamPanel, teamPanelOf } from './teamPanel'
import { tickNotice } from './tickOutcome'

export const ONE_JOB_SECONDS = 900
export const SHORT_WAKE = { label: '15 min', maxTicks: 1, maxWallSeconds: ONE_JOB_SECONDS, cadence: '15m' }

const NO_SWITCH = 'Always-on control is unavailable for this project.'

export type WakeOptions = MissionRunOptions & { openTodayLog?: boolean }

export interface MemberActionsNeeds {
  bridge: Bridge
  projects: Pick<Projects, 'find'>
  navigation: Navigation
  panel: TeamPanel
  runs: MemberRuns
  desks: Pick<DeskThreads, 'openMemberDeskThread'>
  stream: Pick<MemberStream, 'tellReview'>
  openDocument: (path: string) => Promise<void>
  pinModel: (projectId: string, deskId: string) => Promise<void>
}

interface Member {
  projectId: string
  path: string
  slug: string
  label: string
}

export type MemberActions = ReturnType<typeof createMemberActions>

export const memberActionsOf = perWindow(workbench =>
  createMemberActions({
    bridge: workbench.bridge,
    projects: workbench.projects,
    navigation: workbench.navigation,
    panel: teamPanelOf(workbench),
    runs: memberRunsOf(workbench),
    desks: deskThreadsOf(workbench),
    stream: memberStreamOf(workbench),
    openDocument: path => documentsOf(workbench).openMarkdownPath(path, { takesFocus: false }),
    pinModel: (projectId, deskId) => pinShownModel(workbench, projectId, deskId),
  }),
)

export function createMemberActions({
  bridge,
  projects,
  navigation,
  panel,
  runs,
  desks,
  stream,
  openDocument,
  pinModel,
}: MemberActionsNeeds) {
  const tell = panel.setCommandNotice
  const placeNow = () => navigation.state.getState().place
  return {
    wakeMember,
    runMemberTick,
    stopWork,
    keepWorking,
    putToSleep,
    acceptMemberReviewAndResume,
    passMemberReview,
  }

  /** Also succeeds for an awake member. */
  async function wakeMember(
    actorId: string,
    { openTodayLog = true, ...options }: WakeOptions = {},
  ): Promise<Result> {
    const member = resolve(actorId)
    if (!member) return fail('Teammates cannot start in this project.')
    const { projectId, path, slug, label } = member
    const suffix = options.label ? ` for ${options.label}` : ''
    try {
      await select(member)
      if (openTodayLog) void showTodayLog(member)
      markAwake(actorId, true)
      void runs.refreshStatus(projectId, slug)
      runs.recordActivity(actorId, 'Wake', `${label} is waking${suffix}.`, { force: true })
      tell(`Waking ${label}${suffix}...`)
      const worker = { projectPath: path, slug }
      const confirmAutonomyPolicy = await confirmAutonomy(bridge, 'member-loop-run', worker)
      const alive = options.alive !== false
      const answer = await bridge.runMemberLoop(path, slug, {
        ...options,
        alive,
        execute: true,
        confirmAutonomyPolicy,
      })
      if (!answer.ok && answer.code !== 'already_running') {
        markAwake(actorId, false)
        return fail(answer.error || `Could not wake ${label}.`, answer.code)
      }
      runs.setLoopRunId(actorId, answer.runId)
      tell(
        answer.ok
          ? `${label} is alive${suffix} - keeps improving until you tap Sleep.`
          : `${label} is already awake.`,
      )
      return { ok: true }
    } catch (error) {
      markAwake(actorId, false)
      return fail(messageOf(error, `Could not wake ${label}.`))
    } finally {
      void runs.refreshStatus(projectId, slug)
    }
  }

  async function runMemberTick(
    actorId: string,
    { maxWallSeconds = ONE_JOB_SECONDS }: Pick<MissionRunOptions, 'maxWallSeconds'> = {},
  ): Promise<MemberOperateResult> {
    const member = resolve(actorId)
    if (!member) return { ...fail('Member operate unavailable for this project.'), status: 'unavailable' }
    const { projectId, path, slug, label } = member
    if (runs.state.getState().starting.has(actorId))
      return { ...fail(`${label} is already starting.`), status: 'already_running', member: slug }
    runs.mark('starting', actorId, true)
    try {
      await openDesk(member)
      runs.mark('operating', actorId, true)
      tell(`Running one ${label} tick...`)
      const worker = { projectPath: path, slug }
      const confirmAutonomyPolicy = await confirmAutonomy(bridge, 'member-operate', worker)
      const answer = await bridge.runMemberOperate(path, slug, {
        execute: true,
        maxWallSeconds,
        forceWake: true,
        confirmAutonomyPolicy,
      })
      if (!answer.ok && answer.status === 'already_running') {
        tell(`${label} is already starting. Watch the chat for live steps.`)
        return answer
      }
      tell(tickNotice(label, answer))
      await Promise.all([panel.reloadProjectTeam(projectId), panel.reloadTaskProjection(projectId)])
      return answer
    } catch (error) {
      return { ...fail(messageOf(error, `Could not run ${label}.`)), status: 'failed', member: slug }
    } finally {
      runs.mark('starting', actorId, false)
      runs.mark('operating', actorId, false)
    }
  }

  /** Ends all its work, and its keep-working switch goes off. The team's board calls this "Sleep". */
  async function stopWork(actorId: string): Promise<Result> {
    const member = resolve(actorId)
    if (!member) return fail('Member sleep unavailable for this project.')
    const { projectId, path, slug, label } = member
    await openDesk(member)
    const { awake, loopRunIds } = runs.state.getState()
    const loopRunId = loopRunIds[actorId]
    markAwake(actorId, false)
    runs.setLoopRunId(actorId)
    runs.markAsleep(projectId, slug)
    runs.recordActivity(actorId, 'Sleep', 'Sleep requested.', { force: true })
    tell(`Sleeping ${label}...`)
    try {
      // Refused if no tick is going, which is no failure.
      const tick = await bridge.stopMemberOperate(path, slug)
      const loop = await bridge.stopMemberLoop(path, slug, loopRunId)
      if (!loop.ok && loop.code !== 'not_found') throw new Error(loop.error || `Could not sleep ${label}.`)
      const text = tick.ok || loop.ok ? `${label} is asleep.` : `${label} was already asleep.`
      tell(text)
      runs.markAsleep(projectId, slug)
      // The main process updates the desk's message.
      runs.changeCard(projectId, slug, endedByPerson(slug, 'Asleep'))
      runs.recordActivity(actorId, 'Asleep', text, { force: true })
      // Sleep also turns off the switch that keeps a member working.
      if (panel.findMember(projectId, slug)?.alwaysOn.on) await panel.reloadProjectTeam(projectId)
      return { ok: true }
    } catch (error) {
      // The loop goes on, and the person may try again.
      runs.mark('awake', actorId, awake.has(actorId))
      runs.setLoopRunId(actorId, loopRunId)
      return fail(messageOf(error, `Could not sleep ${label}.`))
    } finally {
      void runs.refreshStatus(projectId, slug)
    }
  }

  /** The member works by itself now. */
  async function keepWorking(actorId: string, intervalMinutes?: number): Promise<Result> {
    const member = resolve(actorId)
    if (!member) return fail(NO_SWITCH)
    const { projectId, path, slug, label } = member
    try {
      const deskId = await select(member)
      if (deskId) await pinModel(projectId, deskId)
      tell(`Waking ${label}…`)
      const worker = { projectPath: path, slug }
      const { ok, error, state, agent } = await bridge.setMemberLoopAlwaysOn({
        ...worker,
        on: true,
        ...(intervalMinutes !== undefined && { intervalMinutes }),
        confirmAutonomyPolicy: await confirmAutonomy(bridge, 'member-loop-run', {
          ...worker,
          everyMinutes: intervalMinutes,
        }),
      })
      if (!ok) return fail(error || `Could not turn on ${label}'s always-on loop.`)
      if (state?.running) runs.mark('awake', actorId, true)
      await panel.reloadProjectTeam(projectId)
      tell([switchedOnNotice(label, state), agent?.note].filter(Boolean).join(' '))
      return { ok: true }
    } catch (error) {
      return fail(notSwitched(member, error))
    }
  }

  /** The member stops working by itself, and its run ends. */
  async function putToSleep(actorId: string): Promise<Result> {
    const member = resolve(actorId)
    if (!member) return fail(NO_SWITCH)
    const { projectId, path, slug, label } = member
    try {
      tell(`Putting ${label} to sleep…`)
      const { ok, error } = await bridge.setMemberLoopAlwaysOn({ projectPath: path, slug, on: false })
      if (!ok) return fail(error || `Could not turn off ${label}'s always-on loop.`)
      runs.mark('awake', actorId, false)
      runs.setLoopRunId(actorId)
      runs.markAsleep(projectId, slug)
      // The main process updates the desk's message.
      runs.changeCard(projectId, slug, endedByPerson(slug, 'Stopped'))
      await panel.reloadProjectTeam(projectId)
      runs.markAsleep(projectId, slug)
      tell(`${label} is sleeping.`)
      return { ok: true }
    } catch (error) {
      return fail(notSwitched(member, error))
    }
  }

  async function acceptMemberReviewAndResume(
    actorId: string,
    { memberSlug, experimentId, suggestedValue: value, headline, proofHint }: TeamHubMemberReviewGate,
    {
      resumeAlive = runs.state.getState().awake.has(actorId),
      wakeOpts = SHORT_WAKE,
    }: { resumeAlive?: boolean; wakeOpts?: WakeOptions } = {},
  ): Promise<Result<{ resumed?: boolean }>> {
    const member = resolve(actorId)
    if (!member) {
      tell('Member review accept unavailable for this project.')
      return refuse('unavailable')
    }
    const { projectId, path, slug, label } = member
    const answer = await bridge
      .acceptMemberReview(path, memberSlug, {
        experimentId,
        proof: proofHint || `Accepted ${headline}`,
        value,
      })
      .catch(error => refuse(messageOf(error)))
    if (!answer.ok) return fail(answer.error || `Could not accept ${label} review.`)
    await stream.tellReview(projectId, runs.changeCard(projectId, slug, endedByPerson(slug, 'Accepted')))
    const resumed = resumeAlive && (await wakeMember(actorId, wakeOpts)).ok
    tell(
      resumed
        ? `+${value} REP — ${label} accepted and back on mission.`
        : `+${value} REP collected — ${label} shipment accepted.`,
    )
    await panel.reloadProjectTeam(projectId)
    return { ...answer, resumed }
  }

  /** The member proposes another step at its next wake. */
  async function passMemberReview(
    actorId: string,
    { memberSlug, experimentId }: TeamHubMemberReviewGate,
  ): Promise<Result> {
    const member = resolve(actorId)
    if (!member) return fail('Teammate reviews are unavailable in this project.')
    const { projectId, path, slug, label } = member
    const answer = await bridge
      .discardMemberReview(path, memberSlug, { experimentId })
      .catch(error => refuse(messageOf(error)))
    if (!answer.ok) return fail(answer.error || `Could not pass on ${label}'s proposal.`)
    await stream.tellReview(projectId, runs.changeCard(projectId, slug, endedByPerson(slug, 'Passed')))
    tell(`Passed. ${label} proposes another move at the next wake.`)
    await panel.reloadProjectTeam(projectId)
    return answer
  }

  function resolve(actorId: string): Member | undefined {
    const { kind, projectId, slug } = parseActorId(actorId)
    const path = (projects.find(projectId) ?? projects.find(placeNow().projectId))?.path
    if (kind !== 'member' || !projectId || !slug || !path) return undefined
    return { projectId, path, slug, label: panel.findMember(projectId, slug)?.name || slug }
  }

  function fail(error: string, code?: string) {
    tell(error)
    return refuse(error, code)
  }

  function markAwake(actorId: string, isAwake: boolean): void {
    runs.mark('awake', actorId, isAwake)
    runs.mark('operating', actorId, isAwake)
  }

  function openDesk({ projectId, slug, label }: Member) {
    return desks.openMemberDeskThread(projectId, slug, { title: label })
  }

  async function select(member: Member) {
    const { projectId, slug } = member
    const threadId = await openDesk(member)
    const place = placeNow()
    const showsDesk = threadId && place.mainView === 'teamChat'
    if (place.projectId === projectId)
      navigation.go({ memberSlug: slug, ...(showsDesk && { threadId }) }, { leavesTrace: false })
    return threadId
  }

  /** Only if the member has worked today. A failure doesn't hinder the wake. */
  async function showTodayLog({ path, slug }: Member): Promise<void> {
    const desk = await bridge.readProjectMemberDesk(path, slug).catch(() => undefined)
    const today = desk?.logs.find(({ date }) => date === new Date().toLocaleDateString('sv'))
    if (today) await openDocument(today.path).catch(() => {})
  }
}

const notSwitched = ({ label }: Member, error: unknown) =>
  messageOf(error, `Could not update ${label}'s always-on loop.`)

function switchedOnNotice(label: string, state?: ProjectMemberAlwaysOnState | null): string {
  if (state?.pausedReason) return `${label} is waiting on you and tries again on the next run.`
  if (state?.lastError) return `${label} could not start. Their chat says why.`
  return state?.running
    ? `${label} is working. You can put them to sleep anytime.`
    : `${label} is awake and ready for useful work.`
}
