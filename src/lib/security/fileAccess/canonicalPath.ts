import { lstat, readlink } from 'node:fs/promises'
import { dirname, isAbsolute, join, parse, sep } from 'node:path'
import { pathIsUnder } from '../../base/files/pathIsUnder'

const MOST_LINKS = 39

/**
 * Where a path really leads, with every link followed, also when its last parts don't exist yet: writing there would
 * create them exactly here. Nothing is cached: a link can be moved between two requests.
 */
export async function canonicalWriteTargetPathAsync(path: string): Promise<string> {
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
    const found = missing ? null : await lookAt(next)
    if (!found) missing ||= next
    if (!found?.isSymbolicLink()) {
      folder = next
      continue
    }
    if (++links > MOST_LINKS) throw coded('ELOOP', `Too many symbolic links: ${path}`)
    const target = await readlink(next)
    if (!target) throw coded('EINVAL', `Empty symbolic link target: ${next}`)
    if (isAbsolute(target)) folder = parse(target).root
    ahead.unshift(...partsOf(target))
  }
  return folder
}

/** Null when nothing is there, or the way there leads through a file. */
async function lookAt(path: string) {
  try {
    return await lstat(path)
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (code === 'ENOENT' || code === 'ENOTDIR') return null
    throw error
  }
}

/** Split as the system does it. A backslash is an ordinary character of a name where the slash separates. */
const partsOf = (path: string) => path.split(sep === '\\' ? /[\\/]/ : '/')

const coded = (code: string, message: string) => Object.assign(new Error(message), { code })
