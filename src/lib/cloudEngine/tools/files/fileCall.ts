import { stat } from 'node:fs/promises'
import type { Fields } from '../../../base/json/fields'
import type { WorkspaceView } from '../workspace/walkWorkspace'

/** One call of the file tool, once its path has been checked. */
export interface FileCall extends WorkspaceView {
  args: Fields
  /** As the model wrote it. */
  path: string
  target: string
}

export const NARROWING_HINT = 'narrow the pattern or set path'

/** Where a listing or a search begins: a path that doesn't exist stands for the whole workspace. */
export async function startOf({ root, target }: FileCall): Promise<{ start: string; isFile: boolean }> {
  const entry = await stat(target).catch(() => undefined)
  return { start: entry ? target : root, isFile: entry?.isFile() ?? false }
}
