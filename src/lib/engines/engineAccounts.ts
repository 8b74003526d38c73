/**
 * The sign-ins of a coding engine between which the person chooses. Each has a configuration folder of its own; the
 * default one is the engine's ordinary configuration, worked out anew every time and never taken from the file.
 */
import { isAbsolute, join } from 'node:path'
import type { ClaudeAccountProfile, CodexAccountProfile } from '../../types'
import { tarquenDir } from '../application/dataFolder'
import type { QueueFileOperation } from '../base/files/fileQueue'
import { createJsonFile } from '../base/files/jsonFile'
import { isRecord } from '../base/json/json'
import type { AgentPathEnv } from '../base/process/agentPathEnv'
import { lineStart } from '../base/text/plainText'

export const DEFAULT_ACCOUNT_ID = 'default'
export const LONGEST_ACCOUNT_ID = 48

export type ProfileFields = Pick<ClaudeAccountProfile, 'id' | 'label' | 'managed' | 'createdAt' | 'updatedAt'>

export interface AccountKind<Profile extends ProfileFields> {
  /** As the person knows the engine. */
  name: string
  schema: string
  /** Names the configuration folder, for the engine as for us. */
  variable: 'CLAUDE_CONFIG_DIR' | 'CODEX_HOME'
  /** Below the home folder. */
  ordinaryFolder: string
  /** Below the data folder. */
  accountsFolder: string
  managedFolder: string
  /** The engine's own settings, in its configuration folder. */
  settingsFile: string
  folderOf(profile: Partial<Profile>): unknown
  profile(fields: ProfileFields, folder: string): Profile
}

export const CLAUDE_ACCOUNTS: AccountKind<ClaudeAccountProfile> = {
  name: 'Claude',
  schema: 'tarquen.claude_accounts.v1',
  variable: 'CLAUDE_CONFIG_DIR',
  ordinaryFolder: '.claude',
  accountsFolder: 'claude-accounts',
  managedFolder: 'configs',
  settingsFile: 'settings.json',
  folderOf: ({ claudeConfigDir }) => claudeConfigDir,
  profile: (fields, claudeConfigDir) => ({ ...fields, claudeConfigDir }),
}

export const CODEX_ACCOUNTS: AccountKind<CodexAccountProfile> = {
  name: 'Codex',
  schema: 'tarquen.codex_accounts.v1',
  variable: 'CODEX_HOME',
  ordinaryFolder: '.codex',
  accountsFolder: 'codex-accounts',
  managedFolder: 'homes',
  settingsFile: 'config.toml',
  folderOf: ({ codexHome }) => codexHome,
  profile: (fields, codexHome) => ({ ...fields, codexHome }),
}

export interface AccountState<Profile> {
  schema: string
  /** Names one of the profiles. */
  activeProfileId: string
  /** The default one first. */
  profiles: Profile[]
  updatedAt: string | null
}

export interface EngineAccountsNeeds {
  home: string
  env: NodeJS.ProcessEnv
  agentPathEnv: AgentPathEnv
  queueFileOperation: QueueFileOperation
  now?: () => number
}

export interface EngineAccounts<Profile> {
  defaultFolder(): string
  defaultProfile(): Profile
  /** What is saved; the default profile alone when that can't be read. */
  load(): Promise<AccountState<Profile>>
  /** Answers the state once it is saved, and fails when it isn't. */
  change(work: (state: AccountState<Profile>) => AccountState<Profile>): Promise<AccountState<Profile>>
  activeProfile(): Promise<Profile>
  /** The environment that points the engine's program at the profile. */
  accountEnv(profile?: Profile): NodeJS.ProcessEnv
}

export function createEngineAccounts<Profile extends ProfileFields>(
  kind: AccountKind<Profile>,
  { home, env, agentPathEnv, queueFileOperation, now = Date.now }: EngineAccountsNeeds,
): EngineAccounts<Profile> {
  const accountsFolder = join(tarquenDir(home), kind.accountsFolder)
  const file = createJsonFile<AccountState<Profile>>({
    file: join(accountsFolder, 'profiles.json'),
    empty: normalizeState({}),
    valueIn: json => (isRecord(json) ? normalizeState(json) : undefined),
    queueFileOperation,
    mode: 0o600,
    now,
  })

  function defaultFolder(): string {
    return env[kind.variable] || join(home, kind.ordinaryFolder)
  }

  function defaultProfile(): Profile {
    const elsewhere = env[kind.variable]
    const label = elsewhere ? `Default (${elsewhere})` : `Default ${kind.name}`
    const fields = { id: DEFAULT_ACCOUNT_ID, label, managed: false, createdAt: null, updatedAt: null }
    return kind.profile(fields, defaultFolder())
  }

  function normalizeProfile(saved: Partial<Profile>): Profile {
    const id = sanitizeAccountId(saved.id) || DEFAULT_ACCOUNT_ID
    if (id === DEFAULT_ACCOUNT_ID) return defaultProfile()
    const folder = kind.folderOf(saved)
    const { createdAt = null, updatedAt = null } = saved
    return kind.profile(
      { id, label: sanitizeAccountLabel(saved.label) || id, managed: true, createdAt, updatedAt },
      typeof folder === 'string' && isAbsolute(folder)
        ? folder
        : join(accountsFolder, kind.managedFolder, id),
    )
  }

  function normalizeState(saved: Record<string, unknown>): AccountState<Profile> {
    const profiles = new Map([[DEFAULT_ACCOUNT_ID, defaultProfile()]])
    for (const row of Array.isArray(saved.profiles) ? saved.profiles.filter(isRecord) : []) {
      const profile = normalizeProfile(row as Partial<Profile>)
      profiles.set(profile.id, profile)
    }
    const { activeProfileId, updatedAt } = saved
    return {
      schema: kind.schema,
      activeProfileId:
        typeof activeProfileId === 'string' && profiles.has(activeProfileId)
          ? activeProfileId
          : DEFAULT_ACCOUNT_ID,
      profiles: [...profiles.values()],
      updatedAt: typeof updatedAt === 'string' ? updatedAt : null,
    }
  }

  const load = () => file.read().catch(() => normalizeState({}))

  return {
    defaultFolder,
    defaultProfile,
    load,
    change: work =>
      file.change(state => normalizeState({ ...work(state), updatedAt: new Date(now()).toISOString() })),

    async activeProfile() {
      const { activeProfileId, profiles } = await load()
      return profiles.find(({ id }) => id === activeProfileId) ?? defaultProfile()
    },

    accountEnv(profile = defaultProfile()) {
      const isOrdinary = profile.id === DEFAULT_ACCOUNT_ID && !env[kind.variable]
      if (isOrdinary) return agentPathEnv()
      return { ...agentPathEnv(), [kind.variable]: String(kind.folderOf(profile) || defaultFolder()) }
    },
  }
}

export const sanitizeAccountId = (value: unknown): string =>
  String(value ?? '')
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9_-]+/g, '-')
    .slice(0, LONGEST_ACCOUNT_ID)
    .replace(/^-+|-+$/g, '')

export const sanitizeAccountLabel = (value: unknown): string => lineStart(String(value ?? ''), 80)
