import { lstatSync, readlinkSync } from 'node:fs'
import { dirname, isAbsolute, join, parse, sep } from 'node:path'
import { codeOf } from '../../../base/errors'

/**
 * Where a path leads, with every link followed before the ".." after it. Unlike `realpath` it also answers for a file
 * that is still to be made, and for a link to one.
 */
export function resolveCanonicalSync(path: string, maxSymlinkHops = 40): string {
  const absolute = isAbsolute(path) ? path : `${process.cwd()}${sep}${path}`
  const ahead = partsOf(absolute)
  let current = parse(absolute).root
  let missingParts = 0
  let hops = 0

  for (let part = ahead.shift(); part !== undefined; part = ahead.shift()) {
    if (part === '..') {
      current = dirname(current)
      missingParts = Math.max(0, missingParts - 1)
      continue
    }
    const next = join(current, part)
    const entry = missingParts === 0 ? entryAt(next) : undefined
    if (!entry?.isSymbolicLink()) {
      if (!entry) missingParts++
      current = next
      continue
    }
    if (++hops >= maxSymlinkHops) throw failure('ELOOP', `Too many symbolic links: ${path}`)
    const target = readlinkSync(next)
    if (!target) throw failure('EINVAL', `Empty symbolic link target: ${next}`)
    if (isAbsolute(target)) current = parse(target).root
    ahead.unshift(...partsOf(target))
  }
  return current
}

/** Where a backslash can be part of a name, splitting at it would hide a link of that name. */
const SEPARATOR = sep === '/' ? '/' : /[\\/]/

const partsOf = (path: string): string[] =>
  path
    .slice(parse(path).root.length)
    .split(SEPARATOR)
    .filter(part => part && part !== '.')

function entryAt(path: string) {
  try {
    return lstatSync(path, { throwIfNoEntry: false })
  } catch (error) {
    if (codeOf(error) !== 'ENOTDIR') throw error
  }
}

const failure = (code: string, message: string) => Object.assign(new Error(message), { code })
