/** What tasks add to chats: a member's room knows those that it has made, and a task hears how its turn went. */
import { isOrderAfterAll } from '../../lib/teamHub/commander/context/inlinePrompt'
import type { ChatHooks } from '../chat/model'
import { engineDisplayLabel } from '../engines/engineNames'
import { roomOf } from './linkedTasks/room'
import { createRoomOrders, type RoomOrdersNeeds } from './linkedTasks/roomOrders'

export function taskChatHooks(
  needs: RoomOrdersNeeds,
  onTasksChanged: (projectId: string) => void,
): ChatHooks {
  const { bridge, chats } = needs
  return {
    takeMessage: createRoomOrders(needs),

    async turnSaved({ projectId, threadId, taskContext, text, staysOnDevice }) {
      if (!taskContext) return void (await roomOf(needs, projectId, threadId)?.refreshLedger())
      // Engines read a task's notes. An order after all is only a code word.
      const note = staysOnDevice || isOrderAfterAll(text) ? '' : text.trim().slice(0, 4000)
      const engine = engineDisplayLabel(chats.state.getState().backendByThread[threadId] ?? 'nuvro')
      // The name of an actor has no blanks.
      if (note) await bridge.noteTask({ ...taskContext, note, actor: engine.replace(/[^\w.-]+/g, '-') })
      onTasksChanged(projectId)
    },
  }
}
