/** Saves unsent mails like a chat's drafts: for the window in which they were written, over reloads and restarts. */
import { listOf, recordOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import { keptTexts } from '../../keptTexts'
import type { ComposeDraft, ReplyDraft } from './drafts'
import type { MailboxState } from './inboxState'

export type MailDrafts = Pick<MailboxState, 'compose' | 'replies'>

interface StoredDrafts {
  compose?: ComposeDraft
  replies?: [messageId: string, ReplyDraft][]
}

export type KeptDrafts = ReturnType<typeof keptDrafts>

export function keptDrafts(place: string) {
  const keyOf = (accountId: string) => `mail:${place}:${accountId}:`
  return {
    read(accountId: string): MailDrafts {
      const { compose, replies }: StoredDrafts = recordOf(jsonOf(keptTexts.read(keyOf(accountId))))
      return { compose, replies: new Map(listOf(replies)) }
    },

    write(accountId: string, { compose, replies }: MailDrafts): void {
      // Drops the state of sending, which the next screen doesn't need.
      const unsent = <Draft extends object>(draft: Draft) => ({ ...draft, isSending: false, error: '' })
      const written = [...replies].filter(([, { body }]) => body)
      const drafts: StoredDrafts = {
        compose: compose && unsent(compose),
        replies: written.map(([id, reply]) => [id, unsent(reply)]),
      }
      keptTexts.write(keyOf(accountId), compose || written.length > 0 ? JSON.stringify(drafts) : '')
    },
  }
}
