/**
 * Messages that have left the composer but weren't sent yet. Each is saved as a draft for all windows until the person
 * or the model releases it, so neither a reload nor a kill loses it.
 */
import { createStore } from 'zustand'
import { recordOf } from '../../lib/base/json/fields'
import { jsonOf } from '../../lib/base/json/json'
import { chatDrafts } from '../chat/composer/drafts/chatDrafts'
import { EVERY, withoutContents } from '../chat/composer/drafts/draftStore'
import type { OutgoingMessage } from '../chat/model'
import { perWindow } from '../frame'
import { keptTexts } from '../keptTexts'

const PREFIX = 'held:'

export interface HeldMessage extends OutgoingMessage {
  id: string
  at: number
  teamMember: string
  /** Undefined if the window closed before the model had checked the message. */
  isPrivate?: boolean
  /** From the last attempt to send it. */
  error?: string
}

export const heldMessagesOf = perWindow(() => {
  const state = createStore<{ held: HeldMessage[]; beingRead: HeldMessage[] }>(() => ({
    held: storedMessages(),
    beingRead: [],
  }))

  const replace = (id: string, by: HeldMessage[]) =>
    state.setState(({ held, beingRead }) => ({
      held: [...held.filter(other => other.id !== id), ...by].sort(oldestFirst),
      beingRead: beingRead.filter(other => other.id !== id),
    }))

  const keep = (message: HeldMessage) =>
    keptTexts.write(PREFIX + message.id, JSON.stringify(withoutContents(message)))

  // A message sent from another window must not be sent again from this one.
  chatDrafts.subscribe(EVERY, () => {
    const { held } = state.getState()
    const now = storedMessages().filter(
      ({ id, isPrivate }) => isPrivate || held.some(known => known.id === id),
    )
    if (now.map(({ id }) => id).join() !== held.map(({ id }) => id).join()) state.setState({ held: now })
  })

  return {
    state,
    /** Holds the message while the model checks it, until `hold` or `drop`. */
    keepWhileRead(message: HeldMessage): void {
      keep(message)
      state.setState(({ beingRead }) => ({ beingRead: [...beingRead, message] }))
    },
    hold(message: HeldMessage): void {
      keep(message)
      replace(message.id, [message])
    },
    drop({ id }: HeldMessage): void {
      keptTexts.remove(PREFIX + id)
      replace(id, [])
    },
  }
})

const storedMessages = (): HeldMessage[] =>
  chatDrafts
    .entries()
    .filter(([key]) => key.startsWith(PREFIX))
    .flatMap(([, { text }]) => {
      const message = recordOf(jsonOf(text))
      const isWhole = typeof message.text === 'string' && Array.isArray(message.attachments)
      return isWhole ? [message as unknown as HeldMessage] : []
    })
    .sort(oldestFirst)

const oldestFirst = (one: HeldMessage, other: HeldMessage) => one.at - other.at
