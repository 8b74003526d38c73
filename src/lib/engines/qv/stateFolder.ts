/** The folder that the desktop shares with `qv`, and the rules by which both name things in it. */
import { realpath } from 'node:fs/promises'
import { join, resolve } from 'node:path'

export const stateRootIn = (home: string): string => join(home, '.nuvro')

/** Any value as the name of one folder. "." and ".." would name another, and an undo deletes folders whole. */
export function sanitizeKey(value: unknown): string {
  const key = String(value ?? '')
    .replace(/[^\w.-]/g, '_')
    .slice(0, 96)
  return /^\.{0,2}$/.test(key) ? 'default' : key
}

export function canonicalDir(folder = ''): Promise<string> {
  const absolute = resolve(folder)
  return realpath(absolute).catch(() => absolute)
}
