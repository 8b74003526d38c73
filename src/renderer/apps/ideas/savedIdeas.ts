/**
 * The ideas in the window's storage. Unlike preferences they are irreplaceable, so unreadable data is never
 * overwritten.
 */
import { hasText, numberOf, recordOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'

export const KEY = 'tarquen:divo-redud:v1'

export interface SavedIdea {
  id: string
  title: string
  notes: string
  archived: boolean
  createdAt: number
}

type IdeaStorage = Pick<Storage, 'getItem' | 'setItem'>

/** Newest first. */
export function readSavedIdeas(storage: IdeaStorage): SavedIdea[] {
  const stored = storage.getItem(KEY)
  if (stored === null) return []
  const { version, ideas } = recordOf(jsonOf(stored))
  const isSound = version === 1 && Array.isArray(ideas) && ideas.every(isIdea)
  if (!isSound || new Set(ideas.map(({ id }) => id)).size < ideas.length)
    throw new Error('Saved ideas could not be read. Your stored data has been kept.')
  return ideas.sort((one, other) => other.createdAt - one.createdAt)
}

/** Reads the storage first, as other windows write there too. */
export function changeSavedIdeas(
  storage: IdeaStorage,
  change: (ideas: SavedIdea[]) => SavedIdea[],
): SavedIdea[] {
  const ideas = change(readSavedIdeas(storage))
  storage.setItem(KEY, JSON.stringify({ version: 1, ideas }))
  return ideas
}

function isIdea(idea: unknown): idea is SavedIdea {
  const { id, title, notes, archived, createdAt } = recordOf(idea)
  return (
    hasText(id) &&
    hasText(title) &&
    typeof notes === 'string' &&
    typeof archived === 'boolean' &&
    numberOf(createdAt) !== null
  )
}
