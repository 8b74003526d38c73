/**
 * Messages that have left the composer and have gone nowhere yet. Each lies in the storage of all windows until the
 * person or the model lets it go, so neither a reload nor a quit loses it.
 */
import { createStore } from 'zustand'
import { recordOf } from '../../lib/base/json/fields'
import { jsonOf } from '../../lib/base/json/json'
import { withoutContents } from '../chat/composer/drafts/draftStore'
import type { OutgoingMessage } from '../chat/model'
import { perWindow } from '../frame'
import { windowStorage } from '../windowStorage'

const PREFIX = 'tarquen.heldMessage.v1:'

export interface HeldMessage extends OutgoingMessage {
  id: string
  at: number
  teamMember: string
  /** Without it, the window went away before the model had read it. */
  isPrivate?: boolean
  /** Of the last attempt to send it. */
  error?: string
}

export const heldMessagesOf = perWindow(() => {
  const state = createStore<{ held: HeldMessage[]; beingRead: HeldMessage[] }>(() => ({
    held: windowStorage.keys().flatMap(stored).sort(oldestFirst),
    beingRead: [],
  }))

  const replace = (id: string, by: HeldMessage[]) =>
    state.setState(({ held, beingRead }) => ({
      held: [...held.filter(other => other.id !== id), ...by].sort(oldestFirst),
      beingRead: beingRead.filter(other => other.id !== id),
    }))

  const keep = (message: HeldMessage) =>
    windowStorage.write(PREFIX + message.id, JSON.stringify(withoutContents(message)))

  // What was sent from another window must not be sent again from this one.
  window.addEventListener('storage', ({ key }) => {
    if (!key?.startsWith(PREFIX)) return
    replace(
      key.slice(PREFIX.length),
      stored(key).filter(({ isPrivate }) => isPrivate),
    )
  })

  return {
    state,
    /** Until the model has read it, which ends in one of the next two. */
    keepWhileRead(message: HeldMessage): void {
      keep(message)
      state.setState(({ beingRead }) => ({ beingRead: [...beingRead, message] }))
    },
    hold(message: HeldMessage): void {
      keep(message)
      replace(message.id, [message])
    },
    drop({ id }: HeldMessage): void {
      windowStorage.remove(PREFIX + id)
      replace(id, [])
    },
  }
})

function stored(key: string): HeldMessage[] {
  if (!key.startsWith(PREFIX)) return []
  const message = recordOf(jsonOf(windowStorage.read(key) ?? ''))
  const isWhole = typeof message.text === 'string' && Array.isArray(message.attachments)
  return isWhole ? [message as unknown as HeldMessage] : []
}

const oldestFirst = (one: HeldMessage, other: HeldMessage) => one.at - other.at
