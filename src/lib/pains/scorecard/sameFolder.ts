import { realPathOf } from '../../base/files/fileProbes'

export type IsProjectFolder = (path: string) => Promise<boolean>

/** Returns a test of whether a path leads to the folder, even through links. Looks each path up only once. */
export function sameFolderAs(folder: string): IsProjectFolder {
  const realPaths = new Map<string, Promise<string>>()
  function real(path: string) {
    const found = realPaths.get(path) ?? realPathOf(path)
    realPaths.set(path, found)
    return found
  }
  return async path => path !== '' && (await real(path)) === (await real(folder))
}
