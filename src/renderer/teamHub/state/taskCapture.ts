/** Turns a line typed into the hub into work on tasks, and hands a task to an owner. */
import type { Bridge } from '../../../../bridge/page'
import { messageOf } from '../../../lib/base/errors'
import { taskDisplayRef, taskThreadId } from '../../../lib/tasks/taskDisplay'
import { classifyTeamHubCommand } from '../../../lib/teamHub/commands/classifyCommand'
import { buildTeamHubTaskCapture } from '../../../lib/teamHub/commands/taskCapture'
import type {
  TeamHubDelegationTask,
  TeamHubGoalPacket,
  TeamHubLoopExecution,
  TeamHubModel,
  TeamHubTaskCapture,
} from '../../../lib/teamHub/model'
import { goalCopyForCommand } from '../../../lib/teamHub/model'
import type { Project, TaskProjection, TaskProjectionTask } from '../../../types'
import { DEFAULT_MEMBER } from '../../chat/desks/deskThreads'
import type { Chats } from '../../chat/model'
import type { Navigation } from '../../frame/navigation/navigation'
import { perWindow } from '../../frame/workbench/perWindow'
import { startTaskTurn, type TaskTurn } from '../../tasks/startTaskTurn'
import { toolErrorText } from '../../ui/plainErrorText'
import { memberActorId, parseActorId } from './actorId'
import { activeGoalPacket, hubModelOf, taskIdOf, taskIdsOf } from './hubModel'
import { type TeamPanel, teamPanelOf } from './teamPanel'

const actor = 'human'
const AUTHORITY = /^authority:/i
/** The whole line must be the verdict: "approve the budget for seeds" is new work. */
const APPROVAL = /^(?:approved?|accept(?:ed)?|lgtm|looks good|ship it)(?: (?:this|it|that)(?: task)?)?[.!]*$/i
const REJECTION = /^(?:reject(?:ed)?|revise)(?: (?:this|it|that)(?: task)?)?(?:[.!]*$|\s*[:,-]\s*\S)/i
const NOTE_KINDS = ['decision', 'goal_update', 'steering_note', 'taste_correction']

type TaskAnswer = { ok: boolean; error?: string; task?: TaskProjectionTask; task_id?: string }
type ScheduledWork = Pick<TeamHubLoopExecution, 'commandText' | 'goalLine' | 'ownerActorId'>
type Request = Pick<
  TeamHubDelegationTask,
  'projectId' | 'ownerLabel' | 'title' | 'owner' | 'via' | 'tag' | 'note'
>

export interface TaskCaptureNeeds {
  bridge: Bridge
  /** Without a known id: the active project, else the first. */
  findProject(projectId?: string): Project | undefined
  navigation: Pick<Navigation, 'state'>
  chats: Pick<Chats, 'send'>
  panel: TeamPanel
  startTurn(turn: TaskTurn): Promise<unknown>
}

export const taskCaptureOf = perWindow(workbench => {
  const { bridge, projects, navigation, chats } = workbench
  return createTaskCapture({
    bridge,
    navigation,
    chats,
    panel: teamPanelOf(workbench),
    findProject: (id = '') =>
      projects.find(id) ??
      projects.find(navigation.state.getState().place.projectId) ??
      projects.state.getState().list?.[0],
    startTurn: turn => startTaskTurn(chats, turn),
  })
})

export const isAuthority = (text: string): boolean => AUTHORITY.test(text.trim())

export const isVerdict = (text: string): boolean => APPROVAL.test(text.trim()) || REJECTION.test(text.trim())

/** A verdict is for the team's most urgent goal if the selected member has none. */
export const packetMeantBy = (text: string, model: TeamHubModel, selectedActorId?: string) =>
  activeGoalPacket(model, selectedActorId) ?? (isVerdict(text) ? activeGoalPacket(model) : undefined)

/** A verdict is for the goal's task in review, if there is one. */
export function taskMeantBy(
  packet: TeamHubGoalPacket | undefined,
  projection: TaskProjection | null | undefined,
): TaskProjectionTask | undefined {
  const ids = taskIdsOf(packet?.runIds)
  const tasks = projection?.tasks.filter(({ id }) => ids.includes(id)) ?? []
  return tasks.find(({ status }) => status === 'review') ?? tasks.find(({ id }) => id === ids[0])
}

export function createTaskCapture({
  bridge,
  findProject,
  navigation,
  chats,
  panel,
  startTurn,
}: TaskCaptureNeeds) {
  const tell = panel.setCommandNotice
  const isBusy = () => panel.state.getState().commandBusy
  return { captureTeamHubCommand, runScheduledWork, delegateTaskFromHub }

  /**
   * False when the line wasn't saved, and belongs back into the box. `judgedTaskId` is the task that was shown for a
   * verdict, or empty: by now another may be the most urgent.
   */
  async function captureTeamHubCommand(typed: string, judgedTaskId?: string): Promise<boolean> {
    const text = typed.trim()
    const project = findProject()
    if (!text || !project || isBusy()) return false
    const projectPath = project.path
    if (!projectPath) {
      tell('Tasks are not available here, so this went to chat.')
      chats.send(text, [], project.id, '').catch(error => tell(messageOf(error, 'Could not save command.')))
      return true
    }
    const { ok } = await whileBusy('Saving the task…', 'Could not save command.', project, () =>
      AUTHORITY.test(text)
        ? queueDecision(text, projectPath)
        : saveLine(text, project, projectPath, judgedTaskId),
    )
    return ok
  }

  /** Makes a new task. A typed line would become a note on the most urgent task instead. */
  async function runScheduledWork({ commandText, goalLine, ownerActorId }: ScheduledWork): Promise<void> {
    const owner = parseActorId(ownerActorId)
    const project = findProject(owner.projectId)
    const projectPath = project?.path
    if (!projectPath || isBusy()) return
    const teamMember = owner.kind === 'member' ? owner.slug : undefined
    const intent = { ...classifyTeamHubCommand(commandText, {}), kind: 'task', label: 'Loop tick' } as const
    const title = `Loop tick: ${goalCopyForCommand(goalLine)}`.slice(0, 120)
    const capture = { ...buildTeamHubTaskCapture(commandText, intent), title }
    await whileBusy('Saving the task…', 'Could not save command.', project, () =>
      startNewTask(capture, { projectId: project.id, projectPath, teamMember, words: commandText }),
    )
  }

  async function queueDecision(text: string, projectPath: string): Promise<string> {
    const decision = text.replace(AUTHORITY, '').trim().replace(/\s+/g, ' ')
    const note = [
      'Team authority queue captured this as a human decision.',
      `Decision: ${decision}`,
      'No backend deploy, LaunchAgent load, or other external mutation was executed by the UI.',
    ].join('\n')
    const title = `Authority: ${decision}`.slice(0, 120)
    const ref = refOf(
      await saved(
        bridge.createTask({ projectPath, title, tag: 'decision', note, actor }),
        'Could not queue authority decision.',
      ),
    )
    return ref ? `Queued authority decision ${ref}.` : 'Queued authority decision.'
  }

  async function saveLine(
    text: string,
    project: Project,
    projectPath: string,
    judgedTaskId?: string,
  ): Promise<string> {
    const member = navigation.state.getState().place.memberSlug || undefined
    const known = panel.state.getState()
    const packet = packetMeantBy(
      text,
      hubModelOf(known, project),
      member && memberActorId(project.id, member),
    )
    const intent = classifyTeamHubCommand(text, { activeGoal: packet?.goalLine, activeMember: member })
    const capture = buildTeamHubTaskCapture(text, intent)
    const projection = known.taskProjectionByProject[project.id]
    const taskId = isVerdict(text)
      ? (judgedTaskId ?? taskMeantBy(packet, projection)?.id)
      : taskIdOf(packet?.runIds)
    if (taskId) {
      const task = { projectPath, taskId, actor }
      const ref = taskDisplayRef(projection?.tasks.find(({ id }) => id === taskId) ?? taskId)
      if (APPROVAL.test(text)) {
        const lesson = 'Human approval from Team completed this task.'
        const approval = { ...task, proof: `Team human approved: ${text}`, lesson }
        const failure = 'Could not approve the active task.'
        const finished = await saved(bridge.finishTask(approval), failure)
        // Finishing may only hand it in, though the person has just approved it.
        if (finished.task?.status === 'review') await saved(bridge.reviewTask(approval), failure)
        return `Approved active task ${ref}.`
      }
      if (REJECTION.test(text)) {
        const note = `Team human rejected: ${text}\nHuman rejection from Team means this work needs revision before continuing.`
        await saved(bridge.reviseTask({ ...task, note }), 'Could not reject the active task.')
        return `Rejected active task ${ref} for revision.`
      }
      if (NOTE_KINDS.includes(intent.kind)) {
        await saved(bridge.noteTask({ ...task, note: capture.note }), 'Could not update the active task.')
        return `Added to active task ${ref}.`
      }
    }
    return startNewTask(capture, { projectId: project.id, projectPath, teamMember: member, words: text })
  }

  async function startNewTask(
    { title, tag, note, prompt }: TeamHubTaskCapture,
    {
      projectId,
      projectPath,
      teamMember,
      words,
    }: Pick<TaskTurn, 'projectId' | 'projectPath' | 'teamMember' | 'words'>,
  ): Promise<string> {
    const owner = teamMember ?? DEFAULT_MEMBER
    const ownedNote = teamMember ? `${note}\nMember owner: ${teamMember}.` : note
    const created = await saved(
      bridge.createTask({ projectPath, title, tag, note: ownedNote, actor }),
      'Could not create task.',
    )
    const taskId = created.task?.id ?? created.task_id
    if (!taskId) throw new Error('Task created without an id.')
    try {
      await saved(bridge.claimTask({ projectPath, taskId, owner }), 'unknown error')
      await startTurn({
        projectId,
        projectPath,
        threadId: taskThreadId(projectId, taskId),
        task: { taskId, taskRef: created.task?.display_id ?? undefined, title, owner },
        teamMember,
        words,
        prompt: teamMember ? `Selected Team member: ${teamMember}.\n\n${prompt}` : prompt,
      })
      return `Created task ${refOf(created)} and started a run.`
    } catch (error) {
      return `Created task ${refOf(created)}; start failed: ${toolErrorText(error, messageOf(error))}`
    }
  }

  /** Answers the notice. */
  async function delegateTaskFromHub({
    projectId,
    ownerLabel,
    title,
    owner,
    via,
    tag,
    note,
  }: Request): Promise<string> {
    const project = findProject(projectId)
    const projectPath = project?.path
    if (!projectPath) {
      const unavailable = 'Could not hand this off here. Check Needs you.'
      tell(unavailable)
      return unavailable
    }
    if (isBusy()) return 'Team is busy.'
    const failure = 'Could not delegate task.'
    const { line } = await whileBusy(`Delegating to ${ownerLabel}...`, failure, project, async () => {
      const ref = refOf(
        await saved(bridge.delegateTask({ projectPath, title, owner, via, tag, note, actor }), failure),
      )
      return ref ? `Delegated ${ref} to ${ownerLabel}.` : `Delegated to ${ownerLabel}.`
    })
    return line
  }

  async function whileBusy(notice: string, failure: string, project: Project, work: () => Promise<string>) {
    panel.setCommandBusy(true)
    tell(notice)
    const outcome = await work().then(
      line => ({ ok: true, line }),
      error => ({ ok: false, line: toolErrorText(error, failure) }),
    )
    tell(outcome.line)
    // Even after a failure: a command that was cut off may have been written.
    await panel.reloadTaskProjection(project.id)
    panel.setCommandBusy(false)
    return outcome
  }
}

async function saved(request: Promise<TaskAnswer>, failure: string): Promise<TaskAnswer> {
  const answer = await request
  if (!answer.ok) throw new Error(answer.error || failure)
  return answer
}

const refOf = ({ task, task_id }: TaskAnswer): string =>
  task || task_id ? taskDisplayRef(task ?? task_id ?? '') : ''
