/**
 * A window can close, and a page or the whole application can die, between a key and the autosave. So pages hand over
 * what they haven't saved yet, and it is saved for them when they have gone. A copy on disk outlasts a kill.
 */
import { randomUUID } from 'node:crypto'
import { mkdir, readdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { codeOf } from '../../base/errors'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { listOf, recordOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import type { MarkdownStore } from './markdownStore'

export interface HeldDraft {
  path: string
  text: string
  /** What the page takes the file to hold: two texts while a save is under way. */
  replaces: string[]
}

export interface HeldDraftsNeeds {
  folder: string
  store: Pick<MarkdownStore, 'saveMarkdown' | 'keepDraft'>
  isReadable: (path: string) => Promise<boolean>
}

interface Held {
  pageId: number
  copy: string
  draft?: HeldDraft
}

export type HeldDrafts = ReturnType<typeof createHeldDrafts>

export function createHeldDrafts({ folder, store, isReadable }: HeldDraftsNeeds) {
  const held = new Map<string, Held>()
  const queue = createKeyedQueue()
  /** Nobody is there to be told of a failure. A draft that couldn't be saved keeps its copy for the next start. */
  const inTurn = (work: () => Promise<unknown>) => queue('', work).catch(() => {})

  async function writeCopy({ copy, draft }: Held): Promise<void> {
    if (!draft) return rm(copy, { force: true })
    await mkdir(folder, { recursive: true, mode: 0o700 })
    await writeFileAtomic(copy, JSON.stringify(draft), { mode: 0o600 })
  }

  /** Into the file; where somebody else has changed that, or it can't be written, into its version history. */
  async function save({ path, text, replaces }: HeldDraft): Promise<void> {
    // A project list that can't be read grants nothing either: the words wait until it is back.
    if (!(await isReadable(path))) throw new Error('path not allowed')
    try {
      for (const expected of replaces) if (!(await store.saveMarkdown(path, text, expected))) return
    } catch (error) {
      // A file that is gone has no history, so only bringing it back keeps the words.
      if (codeOf(error) === 'ENOENT') return void (await store.saveMarkdown(path, text))
    }
    await store.keepDraft(path, text)
  }

  async function settle(copy: string, draft: HeldDraft | undefined): Promise<void> {
    if (draft) await save(draft)
    await rm(copy, { force: true })
  }

  return {
    /** Replaces the page's last draft of that document. A draft that changes nothing is dropped. */
    hold(pageId: number, draft: HeldDraft): void {
      const key = `${pageId}:${draft.path}`
      const entry = held.get(key) ?? { pageId, copy: join(folder, `${randomUUID()}.json`) }
      const newest = draft.replaces.some(text => text !== draft.text) ? draft : undefined
      held.set(key, Object.assign(entry, { draft: newest }))
      void inTurn(async () => entry.draft === newest && writeCopy(entry))
    },

    /** Saves the drafts of a closed page, or all. Ends when everything asked so far is done. */
    saveFor(pageId?: number): Promise<unknown> {
      for (const [key, entry] of held) {
        if (pageId !== undefined && entry.pageId !== pageId) continue
        held.delete(key)
        void inTurn(() => settle(entry.copy, entry.draft))
      }
      return inTurn(async () => {})
    },

    /** Call it once, before pages send drafts. */
    saveLeftovers: () =>
      inTurn(async () => {
        for (const name of await readdir(folder)) {
          const copy = join(folder, name)
          await readDraft(copy)
            .then(draft => settle(copy, draft))
            .catch(() => {})
        }
      }),
  }
}

/** Undefined for a copy that a kill cut off. */
async function readDraft(copy: string): Promise<HeldDraft | undefined> {
  if (!copy.endsWith('.json')) return undefined
  const { path, text, replaces } = recordOf(jsonOf(await readFile(copy, 'utf8')))
  if (typeof path !== 'string' || typeof text !== 'string') throw new Error(`${copy} is damaged.`)
  return { path, text, replaces: listOf(replaces).map(String) }
}
