/** Edits of files that don't save themselves. They outlast a look at something else, a reload, a quit and a kill. */
import { recordOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import { keptTexts } from '../../keptTexts'

export interface UnsavedEdit {
  text: string
  /** What the file held when the editing began. */
  replaces: string
}

export type UnsavedEdits = ReturnType<typeof createUnsavedEdits>

const keyOf = (path: string) => `unsaved-edit:${path}`

export function createUnsavedEdits() {
  /** Another window may edit the same file. */
  const ownEdits = new Map<string, UnsavedEdit>()
  return {
    get: (path: string): UnsavedEdit | undefined => ownEdits.get(path) ?? readKept(path),
    set(path: string, edit: UnsavedEdit): void {
      ownEdits.set(path, edit)
      keptTexts.write(keyOf(path), JSON.stringify(edit))
    },
    delete(path: string): void {
      ownEdits.delete(path)
      keptTexts.remove(keyOf(path))
    },
  }
}

function readKept(path: string): UnsavedEdit | undefined {
  const { text, replaces } = recordOf(jsonOf(keptTexts.read(keyOf(path))))
  if (typeof text === 'string' && typeof replaces === 'string') return { text, replaces }
}
