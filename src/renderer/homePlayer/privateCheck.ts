/**
 * The model on this Mac reads typed messages before they go to a teammate in the cloud, and holds what looks private.
 */
import { createKeyedQueue } from '../../lib/base/async/keyedQueue'
import type { OutgoingMessage } from '../chat/model'
import { perWindow, type Workbench } from '../frame'
import { homeStatusOf } from './homeStatus'

/** Some messages take longer to check. Those of one chat are still sent in the order in which they were written. */
const inOrderOf = perWindow(() => createKeyedQueue())

export function takeUncheckedMessage(
  workbench: Workbench,
  message: OutgoingMessage,
): Promise<string> | undefined {
  const { threadId, options } = message
  const backend = options.targetBackend ?? workbench.chats.state.getState().backendByThread[threadId]
  return backend === 'home' ? undefined : readFirst(workbench, message)
}

/** For words that leave their chat. Undefined if they may go now; else they are sent again once they have been read. */
export function readFirst(workbench: Workbench, message: OutgoingMessage): Promise<string> | undefined {
  const { text, threadId, options } = message
  const teamMember = workbench.chats.state.getState().contextByThread[threadId]?.teamMember
  const isChecked =
    options.isFromComposer &&
    teamMember &&
    text.trim() &&
    homeStatusOf(workbench).state.getState().status?.state === 'ready'
  return isChecked ? checkThenSend(workbench, message, teamMember) : undefined
}

export const sendUnchecked = (
  { chats }: Workbench,
  { text, attachments, projectId, threadId, options }: OutgoingMessage,
) => chats.send(text, attachments, projectId, threadId, { ...options, isFromComposer: false })

async function checkThenSend(workbench: Workbench, outgoing: OutgoingMessage, teamMember: string) {
  const { keepWhileRead, hold, drop } = (await import('./heldMessages')).heldMessagesOf(workbench)
  const message = { ...outgoing, teamMember, id: crypto.randomUUID(), at: Date.now() }
  keepWhileRead(message)
  // Without a verdict, the message is sent as usual.
  const verdict = workbench.bridge.checkHomePrivate(message.text).catch(() => undefined)
  if ((await inOrderOf(workbench)(message.threadId, () => verdict))?.private) {
    hold({ ...message, isPrivate: true })
    // Saves a new chat now, as it would otherwise be gone after a reload.
    await workbench.chats.editMessages(message.projectId, message.threadId, known => known).catch(() => {})
    return ''
  }
  drop(message)
  return sendUnchecked(workbench, message)
}
