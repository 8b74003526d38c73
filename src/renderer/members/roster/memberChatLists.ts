/** The chats that the person has with each teammate beside its desk. */
import { listedMemberName } from '../../../lib/members/deskKey'
import type { ThreadSummary } from '../../../types'
import type { MemberDraft } from '../../chat/composer/drafts/memberDrafts'

export interface MemberChatEntry {
  id: string
  title: string
  updatedAt: number
  /** It has neither a message nor a draft. */
  blank: boolean
}

export interface OpenMemberChat {
  projectId: string
  threadId: string
  memberSlug: string
}

const SEPARATE_CHAT = 't_member_'

export const isSeparateChat = ({ id, nuvroContext }: Pick<ThreadSummary, 'id' | 'nuvroContext'>): boolean =>
  id.startsWith(SEPARATE_CHAT) || nuvroContext?.separateMemberChat === true

/** By slug, the newest first. */
export function memberChatLists(
  projectId: string,
  threads: readonly ThreadSummary[],
  openChats: readonly OpenMemberChat[],
  drafts: readonly MemberDraft[],
  tabNames: Readonly<Record<string, string>>,
  members: readonly { slug: string; name: string }[],
): Map<string, MemberChatEntry[]> {
  const lists = new Map<string, MemberChatEntry[]>()
  if (!projectId) return lists
  const open = openChats.filter(chat => chat.projectId === projectId)
  const placed = new Set<string>()
  function add(slug: string, entry: MemberChatEntry): void {
    const name = listedMemberName(members, slug)
    const title = tabNames[`chat:${projectId}:${entry.id}`] || chatTitle(entry.title, name)
    lists.set(slug, [...(lists.get(slug) ?? []), { ...entry, title }])
    placed.add(entry.id)
  }

  for (const thread of threads) {
    if (thread.projectId !== projectId || !isSeparateChat(thread)) continue
    const { id, title, messageCount, updatedAt, archivedAt, nuvroContext } = thread
    placed.add(id)
    if (!nuvroContext?.teamMember || archivedAt) continue
    const draft = drafts.find(({ threadId }) => threadId === id)
    const blank = messageCount === 0 && !draft
    if (blank && !open.some(({ threadId }) => threadId === id)) continue
    add(nuvroContext.teamMember, {
      id,
      title: messageCount === 0 && draft ? 'Draft' : title,
      updatedAt: Math.max(updatedAt || 0, draft?.updatedAt ?? 0),
      blank,
    })
  }
  for (const { threadId: id, memberSlug, updatedAt } of drafts)
    if (!placed.has(id)) add(memberSlug, { id, title: 'Draft', updatedAt, blank: false })
  for (const { threadId: id, memberSlug } of open)
    if (id.startsWith(SEPARATE_CHAT) && !placed.has(id))
      add(memberSlug, { id, title: '', updatedAt: 0, blank: true })

  for (const list of lists.values()) list.sort((one, other) => other.updatedAt - one.updatedAt)
  return lists
}

/** Every new chat is called “Working with …”, which tells as little as no title. */
const chatTitle = (title: string, name: string): string =>
  !title || title.startsWith('Working with ') ? `New chat with ${name}` : title
