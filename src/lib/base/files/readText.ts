import { readFile } from 'node:fs'
import { promisify } from 'node:util'

const read = promisify(readFile)

/** For files that are read by the hundred: `fs/promises` makes a handle for each, which costs several times the reading. */
export const readText = (path: string): Promise<string> => read(path, 'utf8')
