import { stat } from 'node:fs/promises'

/** Whether a folder is there, links followed. */
export const isDirectoryAsync = (path: string): Promise<boolean> =>
  stat(path).then(
    found => found.isDirectory(),
    () => false,
  )
