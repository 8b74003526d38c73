/** Edits of files that don't save themselves. They outlast a look at something else, a reload and a quit. */
import { recordOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import { windowStorage } from '../../windowStorage'

export interface UnsavedEdit {
  text: string
  /** What the file held when the editing began. */
  replaces: string
}

export type UnsavedEdits = ReturnType<typeof createUnsavedEdits>

const keyOf = (path: string) => `tarquen:unsaved-edit:${path}`

export function createUnsavedEdits() {
  /** The storage may be full. */
  const inMemory = new Map<string, UnsavedEdit>()
  return {
    get: (path: string): UnsavedEdit | undefined => inMemory.get(path) ?? readStored(path),
    set(path: string, edit: UnsavedEdit): void {
      inMemory.set(path, edit)
      windowStorage.write(keyOf(path), JSON.stringify(edit))
    },
    delete(path: string): void {
      inMemory.delete(path)
      windowStorage.remove(keyOf(path))
    },
  }
}

function readStored(path: string): UnsavedEdit | undefined {
  const { text, replaces } = recordOf(jsonOf(windowStorage.read(keyOf(path)) ?? ''))
  if (typeof text === 'string' && typeof replaces === 'string') return { text, replaces }
}
