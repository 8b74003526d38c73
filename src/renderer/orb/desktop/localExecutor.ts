/** On this Mac, the orb thinks with a read-only Claude. A job becomes a task for the member, and one run for it. */
import { refuse } from '../../../lib/base/answers'
import { messageOf } from '../../../lib/base/errors'
import {
  describeFeedForOrb,
  feedIntentReply,
  parseFeedIntent,
  runFeedIntent,
} from '../../../lib/feed/relay/orbFeed'
import { memberRunFinalOutcome } from '../../../lib/members/runChat/outcome'
import {
  isFinished,
  newOrbJob,
  orbJobsForProject,
  orbRunEvidence,
  orbTaskStatusFromProjection,
  patchOrbJob,
} from '../../../lib/orb/desktop/orbJobs'
import type { MemberOperateResult, OrbJob } from '../../../types'
import { createChatStreams } from '../../chat/model/turns/chatStreams'
import { feedInCommands, feedRelayOf } from '../../feed/feedRelay'
import type { Workbench } from '../../frame'
import { confirmAutonomy } from '../../security/confirmAutonomy'
import { ONE_JOB_SECONDS } from '../../teamHub/state/memberActions'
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

  /** Continues after the overlay has closed. The job waits until the member is free. */
  async function run(job: OrbJob): Promise<void> {
    const { id, member, title, instruction, expectedResult, taskId } = job
    const ask = [title, instruction, `Expected result: ${expectedResult}`, `This is task ${taskId}.`].join(
      '\n',
    )
    const stopListening = bridge.onMemberOperateEvent(event => {
      if (event.ask === ask) patch(id, { state: 'running' })
    })
    const answer = await giveWork(member, ask).catch(error => refuse(messageOf(error)))
    stopListening()
    const { evidence } = orbRunEvidence(answer)
    const { status } = memberRunFinalOutcome({ receipt: answer, durationMs: 0 })
    store.setState(({ runs }) => ({ runs: { ...runs, [id]: evidence } }))
    patch(id, { evidence, state: status === 'done' ? 'done' : 'failed' })
    // If this fails, the next refresh catches up.
    await refreshJobs().catch(() => {})
  }

  async function giveWork(slug: string, ask: string): Promise<MemberOperateResult> {
    const confirmAutonomyPolicy = await confirmAutonomy(bridge, 'member-operate', { projectPath, slug })
    return bridge.runMemberOperate(projectPath, slug, {
      ask,
      execute: true,
      forceWake: true,
      maxWallSeconds: ONE_JOB_SECONDS,
      confirmAutonomyPolicy,
    })
  }

  /** The run tells whether it did the job, and the task whether others agree. */
  async function refreshJobs(): Promise<void> {
    if (jobs().length === 0) return
    const { projection } = await bridge.readTaskProjection(projectPath)
    for (const job of jobs()) {
      const task = orbTaskStatusFromProjection(job, projectPath, projection)
      if (!task) continue
      const evidence = [...task.evidence, ...(store.getState().runs[job.id] ?? [])]
      patch(job.id, { evidence, ...(isFinished(task) && { state: task.state }) })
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
      // After a failure, the task may still have been written, so it is never requested again.
      const job: OrbJob = {
        ...newOrbJob(projectPath, handoff),
        ...(task.ok ? { taskId: task.task_id } : { state: 'failed', evidence: [task.error ?? ''] }),
      }
      store.setState(({ jobs }) => ({ jobs: [...jobs, job] }))
      if (task.ok) void run(job)
    },

    refreshJobs,
    jobs,
    onJobs: store.subscribe,
  }
}
