/** Keeps the paths that a model names inside the project folder. Only the files attached to its turn may lie outside. */
import { statSync } from 'node:fs'
import { isAbsolute, relative, resolve, sep } from 'node:path'
import { canonicalPathSync } from '../../../base/files/canonicalPath'
import { pathIsUnder } from '../../../base/files/pathIsUnder'
import { listOf, trimmedTextOf } from '../../../base/json/fields'

/** What the project folder is called on the backend's own machines. */
const ALIAS = /^\/?(?:workspace(?:\/+|$))+/

/** The absolute path to use. Throws for one that leaves the workspace. */
export function safeWorkspacePath(
  workDir: string,
  given: string,
  { extraReadPaths = [] as readonly string[], allowExtraReadPath = false } = {},
): string {
  const root = resolve(workDir)
  const canonicalRoot = canonicalPathSync(root)
  let rest = given.trim()
  if (isAbsolute(rest)) {
    const base = [root, canonicalRoot].find(folder => pathIsUnder(rest, folder))
    if (base) rest = rest.slice(base.length + 1)
    else if (!ALIAS.test(rest)) {
      const attachment = allowExtraReadPath && exactExtraReadPath(rest, extraReadPaths)
      if (attachment) return attachment
      throw new Error(`Absolute path outside workspace: ${given}`)
    }
  }
  rest = rest.replace(ALIAS, '')

  const target = resolve(root, rest)
  if (!pathIsUnder(target, root)) throw new Error(`Path traversal not allowed: ${given}`)
  // After a link, ".." leads elsewhere than the letters say. Both places must be inside.
  for (const path of [`${root}${sep}${rest.replaceAll('\\', '/')}`, target])
    if (!pathIsUnder(canonicalPathSync(path), canonicalRoot))
      throw new Error(`Path traversal via symlink not allowed: ${given}`)
  return target
}

/** With "/" between its parts; empty for the workspace itself. */
export const relWorkspacePath = (workDir: string, target: string): string =>
  relative(workDir, target).split(sep).join('/')

/** The canonical paths of those that are files. */
export const normalizeExtraReadPaths = (paths: unknown): string[] =>
  [...new Set(listOf(paths).map(path => canonicalFile(trimmedTextOf(path))))].filter(Boolean)

function exactExtraReadPath(path: string, extraReadPaths: readonly string[]): string {
  const file = canonicalFile(path)
  return extraReadPaths.includes(file) ? file : ''
}

function canonicalFile(path: string): string {
  try {
    const canonical = isAbsolute(path) ? canonicalPathSync(path) : ''
    return canonical && statSync(canonical).isFile() ? canonical : ''
  } catch {
    // What can't be looked at isn't handed out.
    return ''
  }
}
