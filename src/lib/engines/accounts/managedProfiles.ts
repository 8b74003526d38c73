/** The profiles that the application makes for further sign-ins, each with a folder of its own. */
import { constants } from 'node:fs'
import { chmod, copyFile, mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import {
  type AccountKind,
  DEFAULT_ACCOUNT_ID,
  type EngineAccounts,
  LONGEST_ACCOUNT_ID,
  type ProfileFields,
  sanitizeAccountId,
  sanitizeAccountLabel,
} from '../engineAccounts'

export function createManagedProfiles<Profile extends ProfileFields>(
  kind: AccountKind<Profile>,
  accounts: EngineAccounts<Profile>,
) {
  async function create(wantedLabel: unknown): Promise<Profile> {
    const label = sanitizeAccountLabel(wantedLabel) || `${kind.name} account`
    const now = new Date().toISOString()
    const { profiles } = await accounts.change(state => {
      const id = freeId(label, state.profiles)
      // Without a folder it gets the managed one of its id.
      const profile = kind.profile({ id, label, managed: true, createdAt: now, updatedAt: now }, '')
      return { ...state, profiles: [...state.profiles, profile] }
    })
    return profiles.at(-1)!
  }

  function freeId(label: string, taken: readonly Profile[]): string {
    const plain = sanitizeAccountId(`${kind.name} account`)
    const base = sanitizeAccountId(label) || plain
    let id = base === DEFAULT_ACCOUNT_ID ? plain : base
    for (let number = 2; taken.some(profile => profile.id === id); number++)
      id = `${base.slice(0, LONGEST_ACCOUNT_ID - `-${number}`.length)}-${number}`
    return id
  }

  return {
    /** The profile with that id; else a new one with `label`; else the active one. */
    async ensure({ profileId, label }: { profileId?: unknown; label?: unknown }): Promise<Profile> {
      const saved = (await accounts.load()).profiles.find(({ id }) => id === sanitizeAccountId(profileId))
      return saved ?? (label ? create(label) : accounts.activeProfile())
    },

    /** A managed folder begins with the person's settings, and with nothing else: least of all their sign-in. */
    async seed(profile: Profile): Promise<void> {
      if (!profile.managed) return
      const folder = String(kind.folderOf(profile))
      const copy = join(folder, kind.settingsFile)
      await mkdir(folder, { recursive: true })
      try {
        await copyFile(join(accounts.defaultFolder(), kind.settingsFile), copy, constants.COPYFILE_EXCL)
        await chmod(copy, 0o600)
      } catch {
        // No settings to copy, or the folder has its own. The engine runs without them too.
      }
    },
  }
}
