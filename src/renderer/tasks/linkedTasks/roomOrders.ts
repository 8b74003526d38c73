/** What the person says to a task in a member's room is carried out by the window: make it, start it, tell its state, steer it. */
import { messageOf } from '../../../lib/base/errors'
import { taskThreadId } from '../../../lib/tasks/taskDisplay'
import {
  resolveTeamHubLinkedTaskStart,
  resolveTeamHubLinkedTaskStatus,
  resolveTeamHubLinkedTaskSteering,
} from '../../../lib/teamHub/linkedTasks/addressedTask'
import {
  linkedTaskClaimAllowsStart,
  reserveTeamHubLinkedTaskStart,
} from '../../../lib/teamHub/linkedTasks/startGuards'
import type { LinkedTaskState, Message, RoomMessageMeta } from '../../../types'
import { engineOf } from '../../chat/model/chatState'
import type { ChatNeighbours, OutgoingMessage } from '../../chat/model/neighbours'
import { paragraphs } from '../../chat/prompts/promptText'
import { toolErrorText } from '../../ui/plainErrorText'
import { personsNotes } from '../model/personsNotes'
import { startTaskTurn } from '../startTaskTurn'
import { type Room, type RoomNeeds, roomOf } from './room'

const LONGEST_TITLE = 120

export interface RoomOrdersNeeds extends RoomNeeds {
  /** Keeps private words here, as a task's engine reads what it is told. Undefined if they may go now. */
  readFirst: ChatNeighbours['takeMessage']
}

type Order = (room: Room, task: LinkedTaskState, message: OutgoingMessage) => Promise<string>

export function createRoomOrders(needs: RoomOrdersNeeds): ChatNeighbours['takeMessage'] {
  const { bridge, chats, readFirst } = needs
  const known = chats.state.getState
  /** The chats of tasks that are being started. */
  const starting = new Set<string>()

  async function create(room: Room, message: OutgoingMessage): Promise<string> {
    const { text, attachments } = message
    const { projectPath, member } = room
    // The tool would read leading hyphens as options.
    const title = text
      .replace(/^[\s-]+/, '')
      .split('\n')[0]!
      .trim()
      .slice(0, LONGEST_TITLE)
    if (!title) throw new Error('Write what the task is.')
    const files = attachments.map(({ path }) => `Attached: ${path}`)
    const note = [`Asked in the chat: ${text}`, ...files, `Member owner: ${member}.`].join('\n')
    const created = await bridge.createTask({ projectPath, title, note, actor: 'human' })
    const taskId = created.ok && (created.task?.id ?? created.task_id)
    if (!taskId) throw new Error(toolErrorText(created.error, 'Could not create task.'))
    const meta = { kind: 'task_created', taskId, taskRef: created.task?.display_id ?? undefined }
    const said = await answer(message, `Made "${title}" a task. Say "start it" when work should begin.`, meta)
    await room.refreshLedger()
    return said
  }

  const start: Order = async (room, task, message) => {
    const threadId = chatOf(room, task)
    const { requestIdByThread, runningThreads } = known()
    if (!reserveTeamHubLinkedTaskStart(threadId, starting, requestIdByThread, runningThreads))
      return answer(message, `"${task.title}" is already running.`)

    let isClaimed = false
    const failure = await (async () => {
      const claim = await bridge.claimTask({ ...addressOf(room, task), owner: room.member })
      if (!linkedTaskClaimAllowsStart(claim, room.member)) return claim.error || 'unparsed_output'
      isClaimed = claim.ok
      await beginTurn(room, task, message.text)
    })().catch(error => messageOf(error, 'unparsed_output'))
    starting.delete(threadId)
    if (failure) return answerInRoom(room, task, message, { reason: failure, isClaimed })

    const { taskId, taskRef, title: taskTitle } = task
    const taskEngine = known().backendByThread[threadId]
    const meta = {
      kind: 'task_started',
      taskId,
      taskRef,
      taskTitle,
      taskOwner: room.member,
      taskEngine,
      threadId,
    }
    const said = await answer(message, `Started "${task.title}" in a chat of its own.`, meta)
    void room.refreshLedger()
    return said
  }

  /** Uses the room's engine. */
  async function beginTurn(room: Room, task: LinkedTaskState, words: string): Promise<void> {
    const { projectId, projectPath, member } = room
    const { backend, ...models } = engineOf(known(), room.threadId)
    const notes = await personsNotes(bridge, addressOf(room, task))
    await startTaskTurn(chats, {
      projectId,
      projectPath,
      threadId: chatOf(room, task),
      task,
      teamMember: member,
      engine: backend && { backend, ...models },
      words: paragraphs(task.title, notes, words),
    })
  }

  function answerInRoom(
    room: Room,
    task: LinkedTaskState,
    { text, projectId, threadId, options }: OutgoingMessage,
    { reason, isClaimed }: { reason: string; isClaimed: boolean },
  ): Promise<string> {
    const note = 'Background start failed. Answered in the member room instead.'
    // The person gets an answer even if these fail.
    void Promise.allSettled([
      bridge.recordLinkedTaskStartFailure({ stage: 'claim', reason }),
      isClaimed && bridge.stopTask({ ...addressOf(room, task), note, actor: room.member }),
    ])
    const notice = rowOf(
      'assistant',
      "Could not start this in the background, so I'm answering here instead.",
    )
    return chats.send(text, [], projectId, threadId, { ...options, modelText: text, preface: [notice] })
  }

  const tellStatus: Order = async (room, asked, message) => {
    const fresh = (await room.refreshLedger()).find(
      ({ taskId, taskRef }) => taskId === asked.taskId || (taskRef && taskRef === asked.taskRef),
    )
    const { title, status = 'created', proof } = fresh ?? asked
    const lines = [`"${title}": ${status.replace(/[_-]/g, ' ')}.`, proof && `Proof: ${proof}`]
    return answer(message, lines.filter(Boolean).join('\n\n'), { kind: 'task_status' })
  }

  /** Notes the words on the task, and tells them to its running turn at once. */
  const steer: Order = async (room, task, message) => {
    const { text } = message
    const taskContext = addressOf(room, task)
    const noted = await bridge.noteTask({ ...taskContext, note: text })
    if (!noted.ok) throw new Error(`That could not be added to "${task.title}". Try again.`)
    const threadId = chatOf(room, task)
    if (known().runningThreads.has(threadId)) {
      chats.queueFollowUp(threadId, { text, attachments: [], options: { origin: 'task', taskContext } })
      void chats.steerQueuedFollowUps(threadId)
    }
    return answer(message, `Added that to "${task.title}".`)
  }

  async function answer(
    { projectId, threadId, text }: OutgoingMessage,
    reply: string,
    meta?: RoomMessageMeta,
  ) {
    // Messages about a task's chat are found by this origin.
    const origin = meta?.threadId ? ({ origin: 'task' } as const) : {}
    const rows = [rowOf('user', text), { ...rowOf('assistant', reply), ...origin, meta }]
    await chats.editMessages(projectId, threadId, messages => [...messages, ...rows])
    return reply
  }

  const orders = [
    [resolveTeamHubLinkedTaskStatus, tellStatus],
    [resolveTeamHubLinkedTaskSteering, steer],
    [resolveTeamHubLinkedTaskStart, start],
  ] as const

  return message => {
    const { text, attachments, projectId, threadId, options } = message
    const room = roomOf(needs, projectId, threadId)
    if (room && options.asTask) return readFirst(message) ?? create(room, message)
    const isPlainTalk = attachments.length === 0 && !options.modelText && !options.taskContext
    // In a task's own chat the words are for its worker. During a turn they wait, and come here again.
    if (!room || !isPlainTalk || isTaskChat(threadId) || known().runningThreads.has(threadId)) return
    for (const [resolve, carryOut] of orders) {
      const task = resolve(text, room.ledger())
      if (task) return readFirst(message) ?? carryOut(room, task, message)
    }
  }
}

const isTaskChat = (threadId = '') => threadId.startsWith('task_')

/** A member's words may name any thread. */
const chatOf = ({ projectId }: Room, { threadId, taskId }: LinkedTaskState): string =>
  threadId && isTaskChat(threadId) ? threadId : taskThreadId(projectId, taskId)

const addressOf = ({ projectPath }: Room, { taskId }: LinkedTaskState) => ({ projectPath, taskId })

const rowOf = (role: Message['role'], text: string): Message => ({
  id: `m_${crypto.randomUUID()}`,
  role,
  text,
  createdAt: Date.now(),
})
