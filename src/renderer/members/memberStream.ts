/** What this window has to say in a member's desk, as after a review. The main process writes how runs go. */
import { createStore } from 'zustand/vanilla'
import { memberThreadLabel } from '../../lib/members/deskKey'
import { findMemberDeskThread } from '../../lib/members/memberConversation'
import { memberRunCardId } from '../../lib/members/runChat/messageIds'
import { memberWorkCardStreamFields } from '../../lib/members/workCard/streamFields'
import { isMemberRunMessage } from '../../lib/threads/mergeMessages'
import type { MemberActivity, MemberWorkCard, Message } from '../../types'
import type { Chats } from '../chat/model'
import { deskKeyFor } from '../chat/model/deskKey'
import { perWindow } from '../frame/workbench/perWindow'
import { teamPanelOf } from '../teamHub/state/teamPanel'

export interface StreamOptions {
  card?: MemberWorkCard
  runId?: string
  pending?: boolean
  final?: boolean
  /** With "replace", the text goes before what the card says. */
  mode?: 'append' | 'replace'
  /** Also changes a message that is final. */
  force?: boolean
  activity?: MemberActivity
}

type News = StreamOptions & { id: string; text: string; statusLabel: string }

export interface MemberStreamNeeds {
  chats: Pick<Chats, 'state' | 'ensureThread' | 'editMessages'>
  /** As the team lists the member. */
  nameOf: (projectId: string, slug: string) => string | undefined
}

export type MemberStream = ReturnType<typeof createMemberStream>

export const memberStreamOf = perWindow(workbench =>
  createMemberStream({
    chats: workbench.chats,
    nameOf: (projectId, slug) => teamPanelOf(workbench).findMember(projectId, slug)?.name,
  }),
)

export function createMemberStream({ chats, nameOf }: MemberStreamNeeds) {
  /** Each member's latest card, by `projectId:slug`. */
  const memberCardsByKey = createStore<Record<string, MemberWorkCard>>(() => ({}))

  /** Never rejects: a desk that can't be written now gets the news with the next write. */
  async function writeMemberStream(
    projectId: string,
    slug: string,
    text: string,
    statusLabel: string,
    options: StreamOptions = {},
  ): Promise<void> {
    const card = options.card ?? memberCardsByKey.getState()[`${projectId}:${slug}`]
    if (!card && !text.trim()) return
    const deskKey = deskKeyFor(projectId, slug)
    const listed = chats.state.getState().threadsByProject[projectId] ?? []
    const threadId = findMemberDeskThread(listed, slug, deskKey)?.id ?? deskKey
    const title = nameOf(projectId, slug) || memberThreadLabel(slug)
    if (!(await chats.ensureThread(projectId, threadId, { title, context: { teamMember: slug, deskKey } })))
      return

    const news = { ...options, card, text, statusLabel, id: memberRunCardId(options.runId || slug) }
    const shown = chats.state.getState().messagesByThread[threadId] ?? []
    if (withStream(shown, news) === shown) return
    await chats.editMessages(projectId, threadId, messages => withStream(messages, news)).catch(() => {})
  }

  return {
    memberCardsByKey,
    writeMemberStream,
    showWorkCard: (projectId: string, card: MemberWorkCard): void =>
      memberCardsByKey.setState({ [`${projectId}:${card.slug}`]: card }),
  }
}

/** The same list when nothing changes. A late word doesn't reopen a run that has ended. */
function withStream(messages: Message[], news: News): Message[] {
  const { id, force, activity } = news
  const own = messages.filter(
    message => message.meta?.kind === 'member_stream' && !isMemberRunMessage(message),
  )
  const known =
    messages.find(message => message.id === id) ??
    own.findLast(({ meta }) => !meta?.final) ??
    (force ? own.at(-1) : undefined)
  if (isMemberRunMessage(known) || (known?.meta?.final && !force)) return messages

  const fields = streamFields(news, known)
  const message: Message = {
    ...(known ?? { role: 'assistant', origin: 'task', createdAt: Date.now() }),
    ...fields,
    id,
    parts: [],
    meta: { ...known?.meta, ...fields.meta, ...(activity && { memberActivity: activity }) },
  }
  if (!force && JSON.stringify(message) === JSON.stringify(known)) return messages
  return [...messages.filter(other => other !== known), message]
}

function streamFields({ card, text, statusLabel, pending, final, mode }: News, known?: Message) {
  if (card)
    return memberWorkCardStreamFields(card, {
      pending,
      final,
      statusLabel,
      text: mode === 'replace' ? text : undefined,
    })
  return {
    text,
    statusLabel,
    pending: pending ?? known?.pending ?? true,
    meta: { kind: 'member_stream', final: Boolean(final) },
  } satisfies Partial<Message>
}
