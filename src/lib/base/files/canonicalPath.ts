/**
 * Where a path really leads, with every link followed before the ".." after it, also when its last parts don't exist yet:
 * writing there would create them exactly here. Nothing is cached: a link can be moved between two requests.
 */
import { lstatSync, readlinkSync, type Stats } from 'node:fs'
import { lstat, readlink } from 'node:fs/promises'
import { dirname, isAbsolute, join, parse, sep } from 'node:path'
import { codeOf } from '../errors'
import { pathIsUnder } from './pathIsUnder'

const MOST_LINKS = 39

export async function canonicalPath(path: string): Promise<string> {
  const way = follow(path)
  let step = way.next()
  while (!step.done) {
    const entry = await lstat(step.value).catch(unlessMissing)
    step = way.next(await found(entry, () => readlink(step.value)))
  }
  return step.value
}

/** Blocks the thread: for a script, or a decision in which nothing else may come between. */
export function canonicalPathSync(path: string): string {
  const way = follow(path)
  let step = way.next()
  while (!step.done) step = way.next(found(entryAt(step.value), () => readlinkSync(step.value)))
  return step.value
}

/** Asks for each name on the way what is there: null for nothing, a link's target, and undefined for anything else. */
function* follow(path: string): Generator<string, string, string | null | undefined> {
  const absolute = isAbsolute(path) ? path : process.cwd() + sep + path
  let folder = parse(absolute).root
  const ahead = partsOf(absolute.slice(folder.length))
  let missing = ''
  let links = 0

  while (ahead.length > 0) {
    const part = ahead.shift()!
    if (part === '' || part === '.') continue
    if (part === '..') {
      folder = dirname(folder)
      if (missing && !pathIsUnder(folder, missing)) missing = ''
      continue
    }
    const next = join(folder, part)
    const target = missing ? null : yield next
    if (target === null) missing ||= next
    if (typeof target !== 'string') {
      folder = next
      continue
    }
    if (++links > MOST_LINKS) throw coded('ELOOP', `Too many symbolic links: ${path}`)
    if (!target) throw coded('EINVAL', `Empty symbolic link target: ${next}`)
    if (isAbsolute(target)) folder = parse(target).root
    ahead.unshift(...partsOf(target))
  }
  return folder
}

const found = <Target>(entry: Stats | null | undefined, target: () => Target) => {
  if (!entry) return null
  return entry.isSymbolicLink() ? target() : undefined
}

function entryAt(path: string) {
  try {
    return lstatSync(path, { throwIfNoEntry: false })
  } catch (error) {
    return unlessMissing(error)
  }
}

/** Null when nothing is there, or the way there leads through a file. */
function unlessMissing(error: unknown): null {
  if (['ENOENT', 'ENOTDIR'].includes(codeOf(error))) return null
  throw error
}

/** Split as the system does it. A backslash is an ordinary character of a name where the slash separates. */
const partsOf = (path: string) => path.split(sep === '\\' ? /[\\/]/ : '/')

const coded = (code: string, message: string) => Object.assign(new Error(message), { code })
