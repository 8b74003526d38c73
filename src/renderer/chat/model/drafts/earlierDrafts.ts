/**
 * Earlier versions kept drafts in the storage of the browser. What lies there is taken over once, by the first window
 * that starts.
 */
import { listOf, numberOf, recordOf, textOf } from '../../../../lib/base/json/fields'
import { jsonOf } from '../../../../lib/base/json/json'
import { decodedPart } from '../../../../lib/base/text/webAddress'
import { draftKeyOf, windowsOwnKey } from '../../../../lib/threads/drafts/draftKey'
import type { Attachment, ChatDraftChange, TurnDraft, UnsentWords, WaitingMessage } from '../../../../types'

const TURN = /^tarquen:active-turn-draft:v[12]/
const COPY = /^tarquen\.chatDraftCopy\.v1:([^/]*)\/tarquen\.chatDraft\.v1:(.*)$/s
const OF_MEMBER = /^tarquen\.ideaDraft\.v1:project\/([^/]*)\/([^/]*)\/([^/]*)$/
const OF_MEMBER_TIME = /^tarquen\.ideaDraft\.v1:.*\/updated$/
const HELD = /^tarquen\.heldMessage\.v1:(.*)$/
const OTHER_TEXT = /^tarquen:((?:unsaved-edit|studio-drawing|studio-inspiration):.*)$/s

/** `keep` ends once the draft is safe; only then it leaves the storage. */
export function takeOverEarlierDrafts(
  storage: Storage | undefined,
  keep: (draft: ChatDraftChange) => Promise<unknown>,
): void {
  for (const name of namesIn(storage)) {
    const draft = draftIn(name, jsonOf(storage?.getItem(name) ?? ''))
    const remove = () => storage?.removeItem(name)
    if (draft) keep(draft).then(remove, () => {})
    else if (OF_MEMBER_TIME.test(name)) remove()
  }
}

function draftIn(name: string, stored: unknown): ChatDraftChange | undefined {
  if (TURN.test(name)) return turnIn(stored)
  const [, owner = '', conversation = ''] = COPY.exec(name) ?? []
  if (conversation) {
    const { draft, savedAt } = recordOf(stored)
    const unsent = { ...wordsOf(jsonOf(textOf(draft))), writtenAt: numberOf(savedAt) ?? undefined }
    if (conversation.startsWith('mail:')) return { key: windowsOwnKey(owner, `${conversation}:`), unsent }
    return { key: conversation.endsWith(':') ? windowsOwnKey(owner, conversation) : conversation, unsent }
  }
  const [, heldId] = HELD.exec(name) ?? []
  const [, otherKey] = OTHER_TEXT.exec(name) ?? []
  const key = heldId ? `held:${heldId}` : otherKey
  if (key) return { key, unsent: { text: JSON.stringify(stored), attachments: [] } }
  const [, projectId = '', teamMember = '', threadId = ''] = OF_MEMBER.exec(name)?.map(decodedPart) ?? []
  return threadId
    ? { key: draftKeyOf(projectId, threadId), unsent: { ...wordsOf(stored), teamMember } }
    : undefined
}

function turnIn(stored: unknown): ChatDraftChange | undefined {
  const { queued, ...turn } = recordOf(stored) as Partial<TurnDraft> & { queued?: Partial<WaitingMessage>[] }
  if (!turn.projectId || !turn.threadId || !Array.isArray(turn.messages)) return undefined
  return {
    key: draftKeyOf(turn.projectId, turn.threadId),
    turn: turn as TurnDraft,
    // Two windows that start together must give them the same ids.
    queued: listOf<Partial<WaitingMessage>>(queued).map(({ options = {}, ...message }, index) => ({
      id: `m_${turn.updatedAt}_${index}`,
      ...wordsOf(message),
      options,
    })),
  }
}

const wordsOf = (stored: unknown): UnsentWords => {
  const { text, attachments } = recordOf(stored)
  return { text: textOf(text), attachments: listOf<Attachment>(attachments) }
}

function namesIn(storage: Storage | undefined): string[] {
  try {
    return Array.from({ length: storage?.length ?? 0 }, (_, index) => storage!.key(index)!)
  } catch {
    return []
  }
}
