/** Which names are synced, and the names of the files that the sync itself creates. */
import { posix } from 'node:path'
import { isMemberNotePath } from '../../memberRuns/progress/routinePaths'

/** The sync's own folder: beside replaced files on both sides, and at the root of the cloud computer's workspace. */
export const REMOTE = '.nuvro-cloud'

/** Never synced, at any depth. The cloud's helper gets the same list. */
export const SKIP_DIRS: ReadonlySet<string> = new Set(
  `.git node_modules __pycache__ .venv venv .next .cache .turbo ${REMOTE}`.split(' '),
)

/**
 * Files that a working team writes constantly. They are synced with the next edit or while the cloud computer is awake,
 * but don't wake it. Feedback and the settings in `.nuvro` do, as the person writes them.
 */
export const isTeamRecord = (path: string): boolean =>
  /^(\.nuvro\/state|nuvro\/runs)\//.test(path) ||
  (isMemberNotePath(path, path.split('/')[2] ?? '') && !path.endsWith('/feedback.md'))

/** The suffix of an incomplete file. */
export const PENDING_SUFFIX = '.nuvro-part'

const SKIP_NAMES = ['.ds_store']
const ENV_FILE = /^\.env(\.|$)/
const ENV_TEMPLATE = /\.(example|sample|template|defaults)$/
const KEY_FILE =
  /\.(pem|key|p12|pfx|keystore)$|^(id_(rsa|ed25519|ecdsa|dsa)|credentials\.json|\.npmrc|\.netrc|\.pypirc)$/

export const isSkippedFolder = (name: string): boolean => SKIP_DIRS.has(name.toLowerCase())

export function isSkippedFile(name: string): boolean {
  const lower = name.toLowerCase()
  return SKIP_NAMES.includes(lower) || lower.endsWith(PENDING_SUFFIX)
}

export function isSecretName(name: string): boolean {
  const lower = name.toLowerCase()
  return KEY_FILE.test(lower) || (ENV_FILE.test(lower) && !ENV_TEMPLATE.test(lower))
}

export const isSafeCloudRelPath = (rel: string): boolean =>
  !/[\\\x00-\x1f\x7f]/.test(rel) &&
  rel.split('/').every(name => name !== '' && name !== '.' && name !== '..' && !isSkippedFolder(name))

/** A folder on the cloud computer, relative to its workspace; empty if the name isn't possible. */
export function cleanRemoteDir(value: string): string {
  const folder = value.trim().replace(/^\/+|\/+$/g, '')
  const works = /^[\w ./-]{1,200}$/.test(folder) && folder.split('/').every(name => /^[^.]/.test(name))
  return works ? folder : ''
}

/** The name for the cloud's version of a file that both sides have changed. */
export function conflictName(rel: string, label: string): string {
  const extension = posix.extname(rel)
  return `${rel.slice(0, rel.length - extension.length)} (cloud copy ${label})${extension}`
}

export const childPath = (folder: string, name: string): string => (folder ? `${folder}/${name}` : name)

/** The folders around a path, the nearest first, without the root. */
export function foldersOf(rel: string): string[] {
  const folders: string[] = []
  for (let end = rel.lastIndexOf('/'); end > 0; end = rel.lastIndexOf('/', end - 1))
    folders.push(rel.slice(0, end))
  return folders
}
