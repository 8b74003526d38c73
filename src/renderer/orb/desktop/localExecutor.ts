/** On this Mac the orb thinks with a Claude that may only read. A job is a task for the member, and one tick of theirs. */
import {
  describeFeedForOrb,
  feedIntentReply,
  parseFeedIntent,
  runFeedIntent,
} from '../../../lib/feed/relay/orbFeed'
import {
  isFinished,
  newOrbJob,
  orbJobsForProject,
  orbRunEvidence,
  orbTaskStatusFromProjection,
  patchOrbJob,
} from '../../../lib/orb/desktop/orbJobs'
import type { OrbJob } from '../../../types'
import { createChatStreams } from '../../chat/model/turns/chatStreams'
import { feedInCommands, feedRelayOf } from '../../feed/feedRelay'
import type { Workbench } from '../../frame'
import { memberActorId } from '../../teamHub/state/actorId'
import { memberActionsOf } from '../../teamHub/state/memberActions'
import { orbJobStoreOf } from './orbJobStore'
import type { OrbExecutor, OrbProject } from './orbSession'

const NOTES = ['now.md', 'nuvro/now.md', 'nuvro/MAP.md']

export function localExecutor(workbench: Workbench, project: OrbProject): OrbExecutor {
  const { projectId, projectName, projectPath = '' } = project
  const { bridge } = workbench
  const store = orbJobStoreOf(workbench)
  const jobs = () => orbJobsForProject(store.getState().jobs, projectPath)
  const patch = (id: string, change: Partial<OrbJob>) =>
    store.setState(({ jobs }) => ({ jobs: patchOrbJob(jobs, id, change) }))

  async function readNote(name: string): Promise<string[]> {
    const note = await bridge.readFile(`${projectPath}/${name}`).catch(() => null)
    return note?.content ? [`${name}: ${note.content}`] : []
  }

  async function describeElement(): Promise<string> {
    const feed = feedInCommands(workbench, projectId)
    if (!feed) return ''
    const glance = feed.snapshot ? null : await feedRelayOf(workbench).readFeedGlance({ path: projectPath })
    const looking = workbench.navigation.state.getState().place.mainView === 'feed'
    return describeFeedForOrb({ snapshot: feed.snapshot, glance, looking })
  }

  /** Goes on after the overlay has closed. */
  async function run({ id, member }: OrbJob): Promise<void> {
    const ended = orbRunEvidence(
      await memberActionsOf(workbench).runMemberTick(memberActorId(projectId, member)),
    )
    store.setState(({ runs }) => ({ runs: { ...runs, [id]: ended } }))
    patch(id, { evidence: ended.evidence, ...(!ended.ok && { state: 'failed' }) })
    // The next reading makes up for it.
    await refreshJobs().catch(() => {})
  }

  /** Only its task can say that a job is done: a run that went well may have left it open. */
  async function refreshJobs(): Promise<void> {
    if (jobs().length === 0) return
    const { projection } = await bridge.readTaskProjection(projectPath)
    for (const job of jobs()) {
      const task = orbTaskStatusFromProjection(job, projectPath, projection)
      if (!task) continue
      const ended = store.getState().runs[job.id]
      const unfinished = !ended ? 'running' : ended.ok ? task.state : 'failed'
      patch(job.id, {
        state: isFinished(task) ? task.state : unfinished,
        evidence: [...task.evidence, ...(ended?.evidence ?? [])],
      })
    }
  }

  return {
    key: JSON.stringify([projectId, 'this-mac']),
    note: `Runs on this Mac in ${projectPath ? projectName : 'the selected project'}.`,
    unavailable: projectPath ? undefined : 'Choose an available project on this Mac.',

    answerAtOnce(words) {
      const intent = parseFeedIntent(words)
      const feed = intent && feedInCommands(workbench, projectId)
      if (!intent || !feed) return undefined
      if (intent.type === 'open') workbench.dialogs.close('desktopOrb')
      return feedIntentReply(intent, runFeedIntent(intent, feed))
    },

    async know() {
      const [notes, team, elementSummary] = await Promise.all([
        Promise.all(NOTES.map(readNote)),
        bridge.listProjectTeam(projectPath, true),
        describeElement(),
      ])
      const members = team.map(({ slug, role, currentGoal }) => ({ slug, role, goal: currentGoal }))
      return { beats: notes.flat(), members, elementSummary }
    },

    async think(message, signal) {
      const heard = { reply: '', stop: () => {} }
      const stop = () => heard.stop()
      signal.addEventListener('abort', stop)
      await createChatStreams(bridge)
        .streamLocalChat({
          message,
          cwd: projectPath,
          readOnly: true,
          model: workbench.engines.state.getState().defaults.claudeModel,
          onStart(requestId) {
            heard.stop = () => bridge.abortChat(requestId, 'system')
          },
          onEvent(event) {
            if (event.type === 'result') heard.reply = event.result ?? ''
          },
        })
        .finally(() => signal.removeEventListener('abort', stop))
      return heard.reply
    },

    async approve(handoff) {
      const { member: owner, title, instruction, result } = handoff
      const note = `${instruction}\nExpected result: ${result}`
      const task = await bridge.delegateTask({ projectPath, title, owner, note })
      if (!task.ok && !task.uncertainCommit) throw new Error(task.error || 'The task could not be made.')
      // A task that may have been written is never asked for again.
      const job: OrbJob = {
        ...newOrbJob(projectPath, handoff),
        ...(task.ok
          ? { state: 'running', taskId: task.task_id }
          : { state: 'failed', evidence: [task.error ?? ''] }),
      }
      store.setState(({ jobs }) => ({ jobs: [...jobs, job] }))
      if (task.ok) void run(job)
    },

    refreshJobs,
    jobs,
    onJobs: store.subscribe,
  }
}
