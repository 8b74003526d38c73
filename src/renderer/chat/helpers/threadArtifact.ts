/** What a chat has brought forth last: a plan to build, or changed files to look at. */

import { pluralize } from '../../../lib/base/text/pluralize'
import type { Message } from '../../../types'
import { type ChecklistPlan, parseChecklistPlan } from './checklistPlan'

export type ThreadArtifact =
  | { kind: 'plan'; messageId: string; title: string; plan: ChecklistPlan }
  | { kind: 'diff'; messageId: string; title: string; files: string[] }

/** A message is never changed in place, and most chats have to be looked through to their beginning. */
const known = new WeakMap<Message, ThreadArtifact | null>()

export function latestThreadArtifact(messages: readonly Message[] | undefined): ThreadArtifact | undefined {
  if (!Array.isArray(messages)) return undefined
  for (const message of messages.toReversed()) {
    if (message.role !== 'assistant') continue
    if (!known.has(message)) known.set(message, artifactOf(message) ?? null)
    const artifact = known.get(message)
    if (artifact) return artifact
  }
  return undefined
}

function artifactOf({ id: messageId, text = '', receipt }: Message): ThreadArtifact | undefined {
  const plan = parseChecklistPlan(text)
  if (plan) return { kind: 'plan', messageId, title: plan.title, plan }
  const files = receipt?.files_changed ?? []
  if (files.length === 0) return undefined
  const title = `${pluralize(files.length, 'file')} changed`
  return { kind: 'diff', messageId, title, files }
}
