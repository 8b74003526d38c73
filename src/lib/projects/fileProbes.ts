/** Looks at files that may not be there. Neither of these fails. */
import { access, readFile } from 'node:fs/promises'
import { jsonOf } from '../base/json/json'

/** Whether anything is at the path: a file, a folder or something else. */
export const pathExistsAsync = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  )

/** Null also when the file can't be read or holds no JSON. */
export const readJsonFileAsync = (path: string): Promise<unknown> =>
  readFile(path, 'utf8').then(
    text => jsonOf(text) ?? null,
    () => null,
  )
