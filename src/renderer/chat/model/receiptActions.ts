/** What the card of a turn offers. Asking again is the chat's own; the other actions come with the areas they lead to. */
import { HOME_PLAYER_BACKEND } from '../../../lib/homePlayer/identity'
import type { Message, ReceiptAction } from '../../../types'
import type { SendOptions } from './chatState'
import type { Chats } from './chats'
import type { ChatHooks, ChatNeighbours } from './neighbours'
import type { Threads } from './threads'

export interface ReceiptActionsNeeds {
  threads: Pick<Threads, 'currentMessages' | 'projectOf'>
  send: Chats['send']
  ofOthers: ChatNeighbours['receiptAction']
}

export function createReceiptActions({ threads, send, ofOthers }: ReceiptActionsNeeds) {
  const own: ChatHooks['receiptActions'] = {
    async retry({ projectId, threadId, ...turn }) {
      const { source, prompt, target } = sourceOfTurn(turn)
      if (!prompt) return
      await send(prompt, source?.attachments ?? [], projectId, threadId, {
        ...target,
        ...(source?.commandCard && {
          displayText: source.text || source.commandCard.objective,
          modelText: prompt,
          commandCard: source.commandCard,
        }),
      })
    },
  }
  const find = (action: ReceiptAction) => own[action] ?? ofOthers(action)

  return {
    canDo: (action: ReceiptAction): boolean => find(action) !== undefined,

    async handleReceiptAction(threadId: string, messageId: string, action: ReceiptAction): Promise<void> {
      const messages = threads.currentMessages(threadId)
      const index = messages.findIndex(({ id }) => id === messageId)
      const projectId = threads.projectOf(threadId)
      if (index < 0 || !projectId) return
      const history: Message[] = messages.slice(0, index)
      await find(action)?.({ projectId, threadId, message: messages[index]!, history })
    },
  }
}

/** The person's message that a reply answers, what its engine was asked, and who must be asked again. */
export function sourceOfTurn({ message, history }: { message: Message; history: readonly Message[] }) {
  const source = history.findLast(
    ({ role, text, commandCard }) => role === 'user' && (text?.trim() || commandCard?.hiddenPrompt),
  )
  const prompt = source?.commandCard?.hiddenPrompt || source?.text || message.receipt?.prompt || ''
  // The chat may have moved to another engine since, which must not read what stays on this computer.
  const target: SendOptions = source?.staysOnDevice ? { targetBackend: HOME_PLAYER_BACKEND } : {}
  return { source, prompt: prompt.trim(), target }
}
