import type { Message, Thread } from '../../types'
import { trimmedTextOf } from '../base/json/fields'
import { cutText } from '../base/text/plainText'

const LONGEST_TITLE = 60

/** The goal that the chat works on, as a title; empty when it has none. */
export function latestGoalTitleFromThreadMessages(messages: readonly Message[]): string {
  return titleOf(objectiveOf(messages.findLast(message => titleOf(objectiveOf(message)))))
}

/** The title of a chat in a list. */
export function threadTitleForSummary(thread: Thread): string {
  return (
    latestGoalTitleFromThreadMessages(thread.messages) || firstIdeaOf(thread) || thread.title || 'Untitled'
  )
}

/** The chat as it is written: a goal gives it its title. */
export function normalizeThreadForWrite(thread: Thread): Thread {
  return { ...thread, title: latestGoalTitleFromThreadMessages(thread.messages) || thread.title }
}

function objectiveOf(message: Message | undefined): unknown {
  const card = message?.commandCard
  const isPursued = card?.kind === 'codex_goal' && card.action !== 'queue'
  return message?.codexGoal?.objective || (isPursued && card.objective)
}

/** Older chats with a member are all called the same; what the person asked first tells them apart. */
function firstIdeaOf({ id, title, nuvroContext, messages }: Thread): string {
  if (!id?.startsWith('t_member_') || title !== `Working with ${nuvroContext?.teamMember}`) return ''
  return titleOf(messages.find(message => message?.role === 'user' && titleOf(message.text))?.text)
}

const titleOf = (text: unknown): string => cutText(trimmedTextOf(text), LONGEST_TITLE)
