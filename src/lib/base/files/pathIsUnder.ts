import { resolve, sep } from 'node:path'

/** Whether a path is the folder or lies in it, by its letters alone: links are for the caller to follow. */
export function pathIsUnder(path: string, folder: string): boolean {
  const parent = resolve(folder)
  return path === parent || path.startsWith(parent.endsWith(sep) ? parent : parent + sep)
}
