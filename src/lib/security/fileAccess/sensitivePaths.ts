/**
 * What no page may reach by naming a file, wherever it lies: credentials, keys, the settings of agents, the product's
 * own control files and the application's data folder.
 */
import { realpathSync } from 'node:fs'
import { resolve } from 'node:path'
import { tarquenDir } from '../../application/dataFolder'
import { pathIsUnder } from '../../base/files/pathIsUnder'

export interface SensitivePathOptions {
  /** Chat attachments and the transcripts of listening sessions lie in the data folder; they may be read, never written. */
  allowReadOnlyAttachments?: boolean
}

export type IsSensitiveGenericFilePath = (path: string, options?: SensitivePathOptions) => boolean

/** With keys and logins, and with what git runs. */
const SECRET_FOLDERS = ['.git', '.ssh', '.aws', '.azure', '.gnupg', '.kube', '.docker']

const PRIVATE_FOLDERS = new Set([
  '.claude',
  '.codex',
  '.cursor',
  '.agents',
  '.gemini',
  '.windsurf',
  '.opencode',
  '.continue',
  '.roo',
  '.clinerules',
  '.kilocode',
  '.nuvro',
])

const SECRET_FILES = [
  'auth.json',
  '.envrc',
  'kubeconfig',
  '.npmrc',
  '.pypirc',
  '.netrc',
  '_netrc',
  '.git-credentials',
  'id_rsa',
  'id_ed25519',
  'id_ecdsa',
]

const PRIVATE_FILES = new Set([
  '.claude.json',
  '.gitconfig',
  'opencode.json',
  'opencode.jsonc',
  '.opencode.json',
  '.aider.conf.yml',
  '.mcp.json',
  'mcp.json',
  'agents.md',
  'claude.md',
  'gemini.md',
  '.cursorrules',
  '.windsurfrules',
  'loop-state.json',
  'loop-control.json',
  'team-hub-loop-control.json',
])

const SECRET_NAMES = [/^\.env(?:\.|$)/, /\.(?:pem|key|p12|pfx|keystore)$/]
const PRIVATE_NAMES = [/^agents\.[^.]+\.md$/, /^\.claude\.json\./]

const SECRET = /^\.?(?:credentials?|secrets?|tokens?|client[_-]secret|service[_-]account)(?:[._-]|$)/
/** Code and documents may be about secrets without holding any. */
const CODE_OR_DOCUMENT = /\.(?:[cm]?[jt]sx?|s?css|md|markdown)$/

/** In a project's `nuvro` folder. */
const PRODUCT_FOLDERS = new Set(['skills', 'loops'])
const PRODUCT_FILES = new Set(['.config', 'nuvro.md', 'persona.md', 'member.md'])

/** In the data folder. A private session's transcript lies a level deeper, and stays closed. */
const READ_ONLY = /^attachments\/|^ambient\/[\d-]{10}\/live\.md$/

export interface SensitivePathNeeds {
  home: string
  platform: NodeJS.Platform
}

export function createSensitivePathTest(needs: SensitivePathNeeds): IsSensitiveGenericFilePath {
  const { home, platform } = needs
  const dataFolder = resolve(tarquenDir(home))
  const ignoresCase = platform === 'darwin' || platform === 'win32'
  const spelled = (path: string) => (ignoresCase ? path.toLowerCase() : path)
  /** Where the data folder really lies. The disk is asked once: a search tests thousands of folders. */
  let realDataFolder: string | undefined

  /** The path within the data folder; null when it lies elsewhere. */
  function withinDataFolder(path: string): string | null {
    realDataFolder ??= realFolder(dataFolder)
    const folder = [dataFolder, realDataFolder ?? dataFolder]
      .map(spelled)
      .find(candidate => pathIsUnder(spelled(path), candidate))
    return folder === undefined ? null : spelled(path).slice(folder.length + 1)
  }

  return (given, { allowReadOnlyAttachments = false } = {}) => {
    const path = resolve(given)
    const parts = partsOf(path)
    if (isSecretPath(path) || isPrivate(parts) || isProductControl(parts)) return true
    const inside = withinDataFolder(path)
    // A data folder elsewhere, such as one in a backup, is as private as the one in use.
    if (inside === null) return parts.includes('.tarquen')
    return !inside.startsWith('workspaces/') && !(allowReadOnlyAttachments && READ_ONLY.test(inside))
  }
}

/** Whether a path is where people keep keys and logins, or what git runs. */
export function isSecretPath(path: string): boolean {
  const parts = partsOf(path)
  const name = parts.at(-1)!
  return (
    parts.some(part => SECRET_FOLDERS.includes(part)) ||
    SECRET_FILES.includes(name) ||
    SECRET_NAMES.some(pattern => pattern.test(name)) ||
    (SECRET.test(name) && !CODE_OR_DOCUMENT.test(name))
  )
}

function isPrivate(parts: string[]): boolean {
  const name = parts.at(-1)!
  return (
    parts.some(part => PRIVATE_FOLDERS.has(part)) ||
    PRIVATE_FILES.has(name) ||
    PRIVATE_NAMES.some(pattern => pattern.test(name))
  )
}

const partsOf = (path: string) => path.toLowerCase().split(/[\\/]/)

function isProductControl(parts: string[]): boolean {
  const name = parts.at(-1)!
  return parts
    .slice(0, -1)
    .some(
      (part, index) =>
        part === 'nuvro' && (PRODUCT_FILES.has(name) || PRODUCT_FOLDERS.has(parts[index + 1]!)),
    )
}

/** Undefined as long as nothing is there. */
function realFolder(folder: string): string | undefined {
  try {
    return realpathSync(folder)
  } catch {
    return undefined
  }
}
