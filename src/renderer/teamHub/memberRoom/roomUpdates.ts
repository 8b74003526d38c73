/** Tells a member's room how the turn of one of its tasks went, and again when the task ends a little later. */
import { teamHubLinkedTaskIsReportable } from '../../../lib/teamHub/linkedTasks/entry'
import {
  buildLinkedTaskUpdateMessage,
  scheduleMemberRoomProjectionUpdate,
} from '../../../lib/teamHub/memberRoom/taskUpdates'
import type { Message } from '../../../types'
import type { SavedTurn } from '../../chat/model/neighbours'
import { perWindow } from '../../frame/workbench/perWindow'
import { type RoomNeeds, roomOf } from '../../tasks/linkedTasks/room'

export const roomUpdatesOf = perWindow(createRoomUpdates)

export function createRoomUpdates(needs: RoomNeeds) {
  const { bridge, chats } = needs
  /** By the task's chat: only its latest turn is followed. */
  const followUps = new Map<string, () => void>()

  const messagesOf = (threadId: string) => chats.state.getState().messagesByThread[threadId]

  async function report({ projectId, threadId, context, taskContext, text, staysOnDevice }: SavedTurn) {
    const task = context?.linkedTasks?.find(({ taskId }) => taskId === taskContext?.taskId)
    const roomId = task?.sourceThreadId
    if (!task || !roomId) return
    const reply = messagesOf(threadId)?.findLast(({ turnOutcome }) => turnOutcome)
    await chats.loadThreadIntoWindow(projectId, roomId)
    const room = roomOf(needs, projectId, roomId)
    if (!room) return

    /** The main process writes it and tells all windows, whichever has the room open. */
    async function appendMemberRoomTaskUpdate(update: Message): Promise<void> {
      if (!room || messagesOf(room.threadId)?.some(({ id }) => id === update.id)) return
      await bridge.upsertThreadMessage(projectId, room.threadId, update)
      await room.refreshLedger()
    }

    followUps.get(threadId)?.()
    const updatedTask = (await room.refreshLedger()).find(({ taskId }) => taskId === task.taskId) ?? task
    const turnFailed = reply?.turnOutcome === 'failed' || reply?.turnOutcome === 'stopped'
    const address = { linkedTaskThreadId: threadId, turnId: reply?.id }
    await appendMemberRoomTaskUpdate({
      ...buildLinkedTaskUpdateMessage({ ...address, updatedTask, taskReply: text, turnFailed }),
      staysOnDevice,
    })
    if (turnFailed || teamHubLinkedTaskIsReportable(updatedTask)) return
    const cancel = scheduleMemberRoomProjectionUpdate({
      ...address,
      turnId: `${reply?.id}_ended`,
      linkedTask: updatedTask,
      readTasks: async () => (await bridge.readTaskProjection(room.projectPath)).projection?.tasks,
      appendMemberRoomTaskUpdate,
    })
    followUps.set(threadId, cancel)
  }

  return { report }
}
