/** Another identity for the same application, chosen in the environment. Without one, nothing here has any effect. */
import { join } from 'node:path'
import { readTextOrEmpty } from '../base/files/fileProbes'

export interface AppProfile {
  id: string
  /** The application's name in this profile. */
  label: string
  /** What a new chat is called in it. */
  newSessionLabel: string
  /** Below the application's folder. */
  personaFile: string
}

const APP_PROFILES: readonly AppProfile[] = [
  {
    id: 'musician',
    label: 'Studio',
    newSessionLabel: 'New track',
    personaFile: 'profiles/musician/persona.md',
  },
]

const getAppProfile = (id: unknown): AppProfile | null => APP_PROFILES.find(known => known.id === id) ?? null

export const getActiveAppProfile = (env: NodeJS.ProcessEnv) => getAppProfile(env.TARQUEN_APP_PROFILE)

/** What Claude is told about its role. A profile never stops a turn. */
export const appProfilePersona = async (profile: AppProfile | null, baseDir: string): Promise<string> =>
  profile ? (await readTextOrEmpty(join(baseDir, profile.personaFile))).trim() : ''
