/** The player's own folder: the paths of its Python, and whether that is complete and up to date. */
import { createHash } from 'node:crypto'
import { constants } from 'node:fs'
import { access, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type Fields, recordOf } from '../../base/json/fields'
import { HOME_RUNTIME_PYTHON } from '../identity'

export const environmentFiles = (venv: string) => ({
  python: join(venv, 'bin/python'),
  lockCopy: join(venv, 'requirements.lock'),
  /** Written last: without it, an environment is incomplete. */
  marker: join(venv, 'olni-runtime.json'),
})

export const homeRuntimePaths = (runtimeDir: string) => ({
  /** A link to the current environment in `venvs`. */
  venv: join(runtimeDir, 'venv'),
  venvs: join(runtimeDir, 'venvs'),
  pythonInstall: join(runtimeDir, 'python'),
  proof: join(runtimeDir, 'model-proof.json'),
  ...environmentFiles(join(runtimeDir, 'venv')),
})

export const sha256OfFile = async (path: string): Promise<string> =>
  createHash('sha256')
    .update(await readFile(path))
    .digest('hex')

export const isExecutable = (path: string): Promise<boolean> =>
  access(path, constants.X_OK).then(
    () => true,
    () => false,
  )

export const readMarker = async (runtimeDir: string): Promise<Fields> =>
  recordOf(JSON.parse(await readFile(homeRuntimePaths(runtimeDir).marker, 'utf8')))

/** `stale` means complete, but built from other pins: it works until it is refreshed. */
export async function runtimeState(
  runtimeDir: string,
  lockPath: string,
): Promise<'missing' | 'stale' | 'ready'> {
  const { python, lockCopy } = homeRuntimePaths(runtimeDir)
  if (!runtimeDir || !lockPath || !(await isExecutable(python))) return 'missing'
  const [marker, builtFrom, wanted] = await Promise.all([
    readMarker(runtimeDir).catch(() => undefined),
    ...[lockCopy, lockPath].map(path => sha256OfFile(path).catch(() => undefined)),
  ])
  if (!builtFrom || marker?.lock !== builtFrom) return 'missing'
  return builtFrom === wanted && marker.python === HOME_RUNTIME_PYTHON ? 'ready' : 'stale'
}
