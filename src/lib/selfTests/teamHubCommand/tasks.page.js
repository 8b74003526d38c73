/** The hub's actions on tasks: briefing the person on one, approving one, and creating one from a typed line. */
import { allVisible, labelOf } from '../frame/screen.page.js'
import { gate, need, one } from '../frame/steps.page.js'
import { memberOfThread, threadIdOf } from '../frame/teamHub.page.js'
import {
  holdsAll,
  notesOf,
  OWNER,
  openTeamHub,
  readProjection,
  readTasks,
  showsAll,
  statusOfTask,
  stopButtonOf,
  submitCommandText,
} from './hub.page.js'

const BRIEFING = [
  ...['Decision:', 'Risk:', 'Context:', 'Plan:', 'Review:', 'Approval required:', 'Next move:'],
  ...[/Film room:|Proof:/, 'Artifact (', 'Validator:', 'Taste:'],
]

/** @param {string} roomTitle */
export async function openBriefedRoom(roomTitle) {
  const details = () => ({ roomTitle })
  const packet = await gate(
    () => allVisible('button').find(button => labelOf(button).includes(roomTitle)),
    'Team room seed packet did not render',
    { everyMs: 250, details },
  )
  packet.click()
  return gate(() => showsAll(roomTitle, ...BRIEFING), 'Team packet room did not seed a briefing', { details })
}

/** @param {import('./hub.page.js').PreparedProject} project @param {string} approvalTitle */
export async function approveActiveTask(project, approvalTitle) {
  const read = async () => (await readTasks(project)).find(({ title }) => title === approvalTitle)
  async function isApproved() {
    const task = await read()
    return task?.status === 'done' && /Team human approved/i.test(task.review?.proof ?? '')
  }
  need(await submitCommandText('approve this'), 'Team approval command could not submit')
  return gate(isApproved, 'Team approval did not finish active task', {
    everyMs: 250,
    details: async () => ({ approvalTitle, approvalTask: await read() }),
  })
}

/** @param {import('./hub.page.js').PreparedProject} project @param {string} command */
export async function commandAndStopTask(project, command) {
  const projection = async () => ({ projectionResult: await readProjection(project) })
  need(await submitCommandText(command), 'Team Send button unavailable after command text')
  const task = await gate(() => ownersTask(project), 'Team command did not create and claim a durable task', {
    everyMs: 250,
    details: projection,
  })
  const taskId = task.id

  await openTeamHub()
  const stop = await gate(() => one(stopButtonOf(taskId)), 'Team task chat Stop button missing', {
    details: () => ({ taskId }),
  })
  stop.click()
  const taskStopOk = await gate(
    async () => (await statusOfTask(project, taskId)) === 'failed',
    'Team task chat Stop did not mark task failed',
    { everyMs: 250, details: async () => ({ taskId, ...(await projection()) }) },
  )

  const tasks = await readTasks(project)
  const stopped = tasks.find(({ id }) => id === taskId)
  return {
    facts: {
      taskId,
      taskTitle: task.title,
      taskStatus: stopped?.status,
      claimedBy: stopped?.claimed_by ?? null,
      messageCount: task.messages.length,
      projectionTasks: tasks.length,
    },
    checks: { memberOwnedTaskOk: true, memberTaskThreadOk: true, taskStopOk },
  }
}

/**
 * The task created by the command, once it and its chat belong to the member.
 * @param {import('./hub.page.js').PreparedProject} project
 */
async function ownersTask(project) {
  const task = (await readTasks(project)).find(({ title }) => /high quality customer leads/i.test(title))
  const isTheirs =
    task &&
    ['claimed', 'running', 'doing', 'done'].includes(task.status) &&
    [task.claimed_by, task.owner].includes(OWNER.slug) &&
    holdsAll(notesOf(task), /Team command inbox captured/i, new RegExp(`Member owner: ${OWNER.slug}`, 'i')) &&
    (await memberOfThread(project.id, threadIdOf('task', project.id, task.id))) === OWNER.slug
  return isTheirs ? task : undefined
}
