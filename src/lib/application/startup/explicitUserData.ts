/**
 * Which app-data folder a launch uses. Test, release and agent copies ask for one of their own; they take no lock, so
 * nothing of theirs may land in the person's folder.
 */
import { resolve } from 'node:path'
import { temporaryUserData } from './temporaryUserData'

const SWITCH = '--user-data-dir'

/** The folder behind the switch, in either form; empty when none follows, nothing when the switch isn't there. */
export function userDataSwitch(argv: readonly string[]): string | undefined {
  const at = argv.findIndex(argument => argument === SWITCH || argument.startsWith(`${SWITCH}=`))
  if (at === -1) return undefined
  return argv[at] === SWITCH ? (argv[at + 1] ?? '') : argv[at]!.slice(SWITCH.length + 1)
}

export const namesSelfTestFolder = (env: NodeJS.ProcessEnv): boolean =>
  Object.entries(env).some(([name, value]) => name.endsWith('_SMOKE_USER_DATA') && value?.trim())

export const asksForOwnUserData = (argv: readonly string[], env: NodeJS.ProcessEnv): boolean =>
  userDataSwitch(argv) !== undefined || Boolean(env.TARQUEN_USER_DATA_DIR?.trim()) || namesSelfTestFolder(env)

export interface NamedFolders {
  /** The folder of the self-test that is switched on. */
  smokeDir: string
  switchValue: string | undefined
  env: NodeJS.ProcessEnv
}

/** The folder that the launch names, as an absolute path; empty when it names none. */
export function explicitUserDataDir({ smokeDir, switchValue, env }: NamedFolders): string {
  const named = [smokeDir, switchValue, env.TARQUEN_USER_DATA_DIR].map(folder => folder?.trim()).find(Boolean)
  return named ? resolve(named) : ''
}

export interface UserDataRequest {
  smokeDir: string
  argv: readonly string[]
  env: NodeJS.ProcessEnv
  makeFolder?: () => string
}

/**
 * The folder of a launch that asked for one of its own, empty for the person's launch. A switch without a value, or
 * the folder of a self-test that isn't switched on, asks for a folder without giving one: that copy gets a new one.
 */
export function ownUserDataDir({
  smokeDir,
  argv,
  env,
  makeFolder = temporaryUserData,
}: UserDataRequest): string {
  const explicit = explicitUserDataDir({ smokeDir, switchValue: userDataSwitch(argv), env })
  return explicit || (asksForOwnUserData(argv, env) ? makeFolder() : '')
}
