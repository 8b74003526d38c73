/** The documents that the person opened last, newest first. */
import { listOf, recordOf } from '../../lib/base/json/fields'
import { jsonOf } from '../../lib/base/json/json'
import type { windowStorage } from '../windowStorage'

const KEY = 'nuvro.md.recentDocs.v1'
const MOST_RECENTS = 12

type Storage = Pick<typeof windowStorage, 'read' | 'write'>

export interface RecentDoc {
  path: string
  name: string
  at: number
}

export const readRecentDocs = (storage: Storage): RecentDoc[] =>
  listOf(jsonOf(storage.read(KEY) ?? '')).flatMap(entry => {
    const { path, name, at } = recordOf(entry)
    const isSound = typeof path === 'string' && path !== '' && typeof name === 'string'
    return isSound ? [{ path, name, at: typeof at === 'number' ? at : 0 }] : []
  })

export const latestRecentDoc = (storage: Storage): RecentDoc | null => readRecentDocs(storage)[0] ?? null

export const pushRecentDoc = (storage: Storage, doc: RecentDoc): RecentDoc[] =>
  save(storage, [doc, ...allBut(storage, doc.path)])

export const forgetRecentDoc = (storage: Storage, path: string): RecentDoc[] =>
  save(storage, allBut(storage, path))

const allBut = (storage: Storage, path: string) => readRecentDocs(storage).filter(doc => doc.path !== path)

function save(storage: Storage, docs: RecentDoc[]): RecentDoc[] {
  const kept = docs.slice(0, MOST_RECENTS)
  storage.write(KEY, JSON.stringify(kept))
  return kept
}
