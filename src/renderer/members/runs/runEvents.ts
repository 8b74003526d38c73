/** What the main process pushes while a member works, carried into its card, its desk and the team's notice. */
import { oneLine, withoutColourCodes } from '../../../lib/base/text/plainText'
import { loopCardEvent } from '../../../lib/members/workCard/cardEvents'
import { memberLoopLineNeedsYou } from '../../../lib/members/workCard/labels'
import type { MemberLoopEvent, MemberOperateEvent } from '../../../types'
import { memberActorId } from '../../teamHub/state/actorId'
import type { MemberRuns } from '../../teamHub/state/memberRuns'
import type { TeamPanel } from '../../teamHub/state/teamPanel'

const TELLING_WORD = /\b(?:proof|receipt|goal|wake|tick|operate|learned|next run|receipt_path)\b/i
/** The tool prints its last answer as JSON over many lines. */
const JSON_LINE = /^(?:[{}[\]],?$|"[^"]*"(?::|,?$)|\{")/
const STEP_WORDS: Record<string, string | undefined> = { tool: 'Action', phase: 'Step' }

export interface RunEventsNeeds {
  /** Nothing for a folder that this window doesn't list: its run belongs in no desk here. */
  projectIdOf: (projectPath: string) => string | undefined
  runs: MemberRuns
  panel: Pick<TeamPanel, 'state' | 'setCommandNotice' | 'reloadTaskProjection' | 'reloadProjectTeam'>
}

export function createRunEvents({ projectIdOf, runs, panel }: RunEventsNeeds) {
  const tell = panel.setCommandNotice
  const force = { force: true }

  function handleMemberLoopEvent(event: MemberLoopEvent): void {
    const { slug, runId, type, code, signal, keepWorking } = event
    const projectId = projectIdOf(event.projectPath)
    if (!projectId || !slug) return
    const actorId = memberActorId(projectId, slug)
    const line = displayLine(event.line)
    const isAwake = `${slug} is awake.`

    const cardEvent = loopCardEvent({ ...event, line }, runs.cardOf(projectId, slug))
    if (cardEvent) runs.changeCard(projectId, slug, cardEvent)

    if (type === 'started') {
      if (runId) runs.setLoopRunId(actorId, runId)
      if (runId) runs.mark('awake', actorId, true)
      runs.mark('operating', actorId, true)
      tell(isAwake)
      runs.recordActivity(actorId, 'Awake', isAwake, force)
    } else if (type === 'exit') {
      runs.mark('operating', actorId, false)
      if (runId === runs.state.getState().loopRunIds[actorId]) {
        runs.setLoopRunId(actorId)
        runs.mark('awake', actorId, false)
      }
      const why = code ? `: ${line || `exit ${code}`}` : '.'
      const hasStopped = Boolean(code || signal)
      const text = hasStopped ? `${slug} stopped${why}` : `${slug} finished this wake loop.`
      if (!keepWorking) tell(text)
      // The teammate may have been put to sleep in another window.
      else if (panel.state.getState().commandNotice === isAwake) tell(null)
      if (!keepWorking) runs.recordActivity(actorId, hasStopped ? 'Stopped' : 'Done', text, force)
      void panel.reloadTaskProjection(projectId)
    } else if (line && !JSON_LINE.test(line)) {
      tell(`${slug}: ${line}`)
      const needsYou = memberLoopLineNeedsYou(line)
      const isNews = TELLING_WORD.test(line) || (type === 'stdout' && line.length > 8 && line.length < 500)
      if (needsYou || isNews) runs.recordActivity(actorId, needsYou ? 'Waiting' : 'Working', line)
    } else return
    void runs.refreshStatus(projectId, slug)
  }

  function handleMemberOperateEvent(event: MemberOperateEvent): void {
    const { slug, runId, type, progress, outcome } = event
    const projectId = projectIdOf(event.projectPath)
    if (!projectId || !slug) return
    const actorId = memberActorId(projectId, slug)
    const runKey = runId || actorId
    const { closedRuns, tickStarts } = runs.state.getState()
    if (type === 'stdout' || type === 'stderr') {
      if (event.keepWorking) void runs.refreshStatus(projectId, slug)
      return
    }
    if (type === 'progress' && closedRuns.has(runKey)) return

    const ending = type === 'exit' || type === 'error' ? memberExitFinish(event) : undefined
    runs.changeCard(projectId, slug, {
      type,
      slug,
      progress,
      ok: ending?.ok,
      result: ending?.ok && !outcome ? undefined : ending?.text,
      error: type === 'error' ? displayLine(event.line) || 'Tick ended with an error.' : undefined,
      outcome: outcome && { status: outcome.status, label: outcome.statusLabel },
    })
    runs.mark('operating', actorId, !ending)

    // For these runs the main process writes the desk, and the roster tells whether they go on.
    if (event.keepWorking) return void (type !== 'progress' && panel.reloadProjectTeam(projectId))

    void runs.refreshStatus(projectId, slug)
    if (ending) {
      runs.setTickStart(actorId)
      runs.closeRun(runKey)
      return
    }

    if (type === 'started' || !tickStarts[actorId]) runs.setTickStart(actorId, Date.now())
    if (type === 'started') {
      runs.reopenRun(runKey)
      runs.recordActivity(actorId, 'Started', `Started one ${slug} tick.`, force)
    }
    const word = STEP_WORDS[progress?.kind ?? '']
    if (word && progress?.text) runs.recordActivity(actorId, word, progress.text)
  }

  return { handleMemberLoopEvent, handleMemberOperateEvent }
}

function memberExitFinish({ type, code, signal, outcome }: MemberOperateEvent) {
  if (outcome) return { text: outcome.text, ok: outcome.status !== 'failed' && outcome.status !== 'stopped' }
  if (type === 'exit' && !code && !signal) return { ok: true, text: 'Done.' }
  const failure = type === 'error' ? 'The work reported an error.' : 'The work ended with an error.'
  return { ok: false, text: `Stopped before finishing.\n${signal ? 'The run was stopped.' : failure}` }
}

const displayLine = (line = ''): string => oneLine(withoutColourCodes(line), 600)
