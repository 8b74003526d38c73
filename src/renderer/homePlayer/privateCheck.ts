/** Before typed words go to a teammate in the cloud, the model on this Mac reads them. What looks private is held. */
import { createStore } from 'zustand'
import type { OutgoingMessage } from '../chat/model'
import { perWindow, type Workbench } from '../frame'
import { homeStatusOf } from './homeStatus'

export type HeldMessage = OutgoingMessage & { id: string; error?: string }

export const heldMessagesOf = perWindow(() => createStore<{ held: HeldMessage[] }>(() => ({ held: [] })))

export function takeUncheckedMessage(
  workbench: Workbench,
  message: OutgoingMessage,
): Promise<string> | undefined {
  const { text, threadId, options } = message
  const { contextByThread, backendByThread } = workbench.chats.state.getState()
  const isChecked =
    options.isFromComposer &&
    contextByThread[threadId]?.teamMember &&
    (options.targetBackend ?? backendByThread[threadId]) !== 'home' &&
    text.trim() &&
    homeStatusOf(workbench).state.getState().status?.state === 'ready'
  return isChecked ? checkThenSend(workbench, message) : undefined
}

export const sendUnchecked = (
  { chats }: Workbench,
  { text, attachments, projectId, threadId, options }: OutgoingMessage,
) => chats.send(text, attachments, projectId, threadId, { ...options, isFromComposer: false })

async function checkThenSend(workbench: Workbench, message: OutgoingMessage): Promise<string> {
  // Without a verdict the message goes as it always did.
  const verdict = await workbench.bridge.checkHomePrivate(message.text).catch(() => undefined)
  if (!verdict?.private) return sendUnchecked(workbench, message)
  heldMessagesOf(workbench).setState(({ held }) => ({
    held: [...held, { ...message, id: crypto.randomUUID() }],
  }))
  return ''
}
