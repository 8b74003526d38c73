/** Opens a file as a double click would. A reply can link any path, so only what people look at is opened: nothing that runs. */
import { realpath, stat } from 'node:fs/promises'
import { isAbsolute, resolve } from 'node:path'
import type { Result } from '../../types'
import { isViewableFilePath } from './viewableFiles'

export interface Opener {
  /** Answers what went wrong, or nothing. */
  openPath: (path: string) => Promise<string>
  isSensitive: (path: string) => boolean
}

export async function openViewableLocalFile(
  path: unknown,
  { openPath, isSensitive }: Opener,
): Promise<Result<{ path?: string }>> {
  if (typeof path !== 'string' || path.includes('\0') || !isAbsolute(path)) return refused('invalid path')
  const asked = resolve(path)
  if (!isViewableFilePath(asked)) return refused('not a file Nuvro opens')
  const real = await realpath(asked).catch(() => null)
  if (!real) return refused('file not found')
  if (!isViewableFilePath(real)) return refused('not a file Nuvro opens')
  if (isSensitive(asked) || isSensitive(real)) return refused('path not allowed')
  const found = await stat(real).catch(() => null)
  if (!found?.isFile()) return refused(found ? 'not a file' : 'file not found')
  const error = await openPath(real)
  return error ? refused(error) : { ok: true, path: real }
}

const refused = (error: string) => ({ ok: false as const, error })
