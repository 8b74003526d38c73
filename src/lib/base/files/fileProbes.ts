/** Looks at files that may not be there. Only `readTextUnlessMissing` can fail. */
import { access, realpath, stat } from 'node:fs/promises'
import { resolve } from 'node:path'
import { succeeds } from '../async/outcomes'
import { ifMissing } from '../errors'
import { type Fields, recordOf } from '../json/fields'
import { jsonOf } from '../json/json'
import { readText } from './readText'

/** Whether anything is at the path: a file, a folder or something else. */
export const pathExistsAsync = (path: string): Promise<boolean> => succeeds(access(path))

/** Whether a folder is there, links followed. */
export const isDirectoryAsync = (path: string): Promise<boolean> =>
  stat(path).then(
    found => found.isDirectory(),
    () => false,
  )

/** The path with its links followed, or as it is named where nothing is there. */
export const realPathOf = (path: string): Promise<string> => realpath(path).catch(() => resolve(path))

/** Empty when the file can't be read, for whatever reason. */
export const readTextOrEmpty = (path: string, read = readText): Promise<string> => read(path).catch(() => '')

/** Empty only when there is no such file. */
export const readTextUnlessMissing = async (path: string, read = readText): Promise<string> =>
  (await read(path).catch(ifMissing)) ?? ''

/** Null also when the file can't be read or holds no JSON. */
export const readJsonFileAsync = async (path: string, read = readText): Promise<unknown> =>
  jsonOf(await readTextOrEmpty(path, read)) ?? null

/** No fields when the file can't be read or holds no JSON object. */
export const readJsonFields = async (path: string, read = readText): Promise<Fields> =>
  recordOf(await readJsonFileAsync(path, read))
