/**
 * The drafts of a window. The main process keeps them, a chat's beside the chat: whichever window shows it has its words.
 * Those for a new chat stay with their window, and go to a later one once that is closed.
 */
import type { Bridge } from '../../../../../bridge/page'
import { chatOfDraft, isWindowsOwn, windowsOwnKey } from '../../../../lib/threads/drafts/draftKey'
import type { ChatDraftChange } from '../../../../types'
import type { Projects } from '../../../projects/projects'
import type { Chats } from '../../model'
import { createDraftStore, type Draft, withoutContents } from './draftStore'

/** Sending a pasted log takes its time, so it waits for a pause in the typing. */
const SHORT_TEXT = 50_000
const CHARACTERS_PER_MS = 5000

/** By conversation: `projectId:threadId`. A key that ends in ":", such as a new chat's, is this window's own. */
export const chatDrafts = createDraftStore()

export interface DraftsNeeds {
  bridge: Pick<Bridge, 'getWindowDraftOwner' | 'listChatDrafts' | 'onChatDraft'>
  chats: Pick<Chats, 'keepDraft' | 'state'>
  projects: Pick<Projects, 'find'>
}

/** Brings back what was unsent, and has everything kept from now on. */
export async function restoreChatDrafts({ bridge, chats, projects }: DraftsNeeds): Promise<void> {
  /** What other windows have changed since the drafts were read. */
  const heard: ChatDraftChange[] = []
  let hear = (change: ChatDraftChange): void => void heard.push(change)
  bridge.onChatDraft(change => hear(change))
  const [known, kept] = await Promise.all([
    bridge.getWindowDraftOwner().catch(() => null),
    bridge.listChatDrafts().catch(() => []),
  ])
  // Without an identity a window has its words as long as the main process lives.
  const owner = known ?? 'unnamed'
  const ownKeys = windowsOwnKey(owner, '')
  const timers = new Map<string, ReturnType<typeof setTimeout>>()

  function show({ key, unsent }: ChatDraftChange): void {
    if (unsent && key.startsWith(ownKeys)) chatDrafts.show(key.slice(ownKeys.length), unsent)
    else if (unsent && !isWindowsOwn(key)) chatDrafts.show(key, unsent)
  }

  function handOver(key: string): void {
    const draft = withoutContents(chatDrafts.read(key))
    const context = chats.state.getState().contextByThread[chatOfDraft(key).threadId]
    chats.keepDraft({
      key: key.endsWith(':') ? ownKeys + key : key,
      unsent: { ...draft, teamMember: context?.teamMember ?? draft.teamMember },
    })
  }

  function handOverSoon(key: string): void {
    clearTimeout(timers.get(key))
    const { length } = chatDrafts.read(key).text
    if (length <= SHORT_TEXT) handOver(key)
    else timers.set(key, setTimeout(handOver, length / CHARACTERS_PER_MS, key))
  }

  const typed = chatDrafts.entries()
  for (const draft of [...kept, ...heard]) show(draft)
  hear = show
  chatDrafts.follow(handOverSoon)
  // On a slow disk a person writes before that. Their message goes on; a form can't, so there the new one counts.
  for (const [key, draft] of typed) {
    const isMessage = projects.find(chatOfDraft(key).projectId)
    chatDrafts.write(key, isMessage ? joined(chatDrafts.read(key), draft) : draft)
  }
}

const joined = (before: Draft, since: Draft): Draft => ({
  ...since,
  text: [before.text, since.text].filter(Boolean).join('\n'),
  attachments: [...before.attachments, ...since.attachments],
})
