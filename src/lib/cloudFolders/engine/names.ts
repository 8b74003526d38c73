/** Which names are synced, and what the sync calls the files that it makes. */
import { posix } from 'node:path'
import { isMemberNotePath } from '../../memberRuns/progress/routinePaths'

/** The sync's own folder: beside replaced files on both sides, and at the root of the cloud computer's workspace. */
export const REMOTE = '.nuvro-cloud'

/** Never synced, anywhere in the tree. The cloud's helper is given the same list. */
export const SKIP_DIRS: ReadonlySet<string> = new Set(
  `.git node_modules __pycache__ .venv venv .next .cache .turbo ${REMOTE}`.split(' '),
)

/**
 * What a team at work notes down without end. It travels with the next edit, or while the cloud computer is awake, and is no
 * reason to wake that. Feedback and the settings in `.nuvro` are: the person writes them.
 */
export const isTeamRecord = (path: string): boolean =>
  /^(\.nuvro\/state|nuvro\/runs)\//.test(path) ||
  (isMemberNotePath(path, path.split('/')[2] ?? '') && !path.endsWith('/feedback.md'))

/** Ends the name of a file that is still being written. */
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

/** A folder on the cloud computer, from the root of its workspace; empty when the name won't work. */
export function cleanRemoteDir(value: string): string {
  const folder = value.trim().replace(/^\/+|\/+$/g, '')
  const works = /^[\w ./-]{1,200}$/.test(folder) && folder.split('/').every(name => /^[^.]/.test(name))
  return works ? folder : ''
}

/** Where the cloud's version of a file goes when both sides have changed it. */
export function conflictName(rel: string, label: string): string {
  const extension = posix.extname(rel)
  return `${rel.slice(0, rel.length - extension.length)} (cloud copy ${label})${extension}`
}

export const childPath = (folder: string, name: string): string => (folder ? `${folder}/${name}` : name)

/** The folders that a path lies in, the nearest first, without the root. */
export function foldersOf(rel: string): string[] {
  const folders: string[] = []
  for (let end = rel.lastIndexOf('/'); end > 0; end = rel.lastIndexOf('/', end - 1))
    folders.push(rel.slice(0, end))
  return folders
}
