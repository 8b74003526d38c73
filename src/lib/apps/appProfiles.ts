/** An alternative identity of the application, chosen by the environment. Without one, this module does nothing. */
import { join } from 'node:path'
import { readTextOrEmpty } from '../base/files/fileProbes'

export interface AppProfile {
  id: string
  /** The application's name in this profile. */
  label: string
  /** The title of new chats in this profile. */
  newSessionLabel: string
  /** Relative to the application's folder. */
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

/** The text that gives Claude its role. A faulty profile never stops a turn. */
export const appProfilePersona = async (profile: AppProfile | null, baseDir: string): Promise<string> =>
  profile ? (await readTextOrEmpty(join(baseDir, profile.personaFile))).trim() : ''
