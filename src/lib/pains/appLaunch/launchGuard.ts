/**
 * Scripts and checks never open the application on a person's Mac: it gets a Dock icon and can take the focus before a
 * line of ours runs, so hiding it isn't enough. A script that would open it declares `// launches: app`, calls
 * `skipUnlessAppLaunchAllowed` first, and asks here what to start.
 */
import { join } from 'node:path'
import { detectMachine } from '../../base/machine'

export const ALLOW_ENV = 'TARQUEN_ALLOW_APP_LAUNCH'
export const SKIP_PHRASE = 'skipped on this Mac: opens the app; runs in the no-screen lane'
export const REFUSED_PHRASE = 'refused on this Mac: this would open the app'
/** Means "try again elsewhere". Never 0, or a check that didn't run would count as passed. */
export const APP_LAUNCH_SKIPPED_EXIT = 75

export interface LaunchPlace {
  env?: NodeJS.ProcessEnv
  platform?: NodeJS.Platform
}

export class AppLaunchRefused extends Error {
  override name = 'AppLaunchRefused'

  constructor(action: string) {
    super(
      `${action} ${REFUSED_PHRASE}. Declare \`// launches: app\` and call skipUnlessAppLaunchAllowed() first; ${ALLOW_ENV}=1 runs it on purpose.`,
    )
  }
}

/** On a Mac `CI` isn't enough, as shipping sets it on a person's own. */
export function appLaunchAllowed({
  env = process.env,
  platform = detectMachine(env).platform,
}: LaunchPlace = {}) {
  const isCi = !['', '0', 'false', 'no'].includes(env.CI?.trim().toLowerCase() ?? '')
  return env[ALLOW_ENV]?.trim() === '1' || (platform !== 'darwin' && isCi)
}

export function skipUnlessAppLaunchAllowed(
  name: string,
  options: LaunchPlace & { exit?: (status: number) => void; log?: (line: string) => void } = {},
): boolean {
  if (appLaunchAllowed(options)) return true
  const { exit = process.exit, log = console.log } = options
  log(`${name || 'this check'} ${SKIP_PHRASE}`)
  exit(APP_LAUNCH_SKIPPED_EXIT)
  return false
}

/** Requires both, so that another program's status 75 stays a failure. */
export const skippedAppLaunch = (status: number | null, output: string): boolean =>
  status === APP_LAUNCH_SKIPPED_EXIT && output.includes(SKIP_PHRASE)

export function refuseUnlessAllowed(action: string, place?: LaunchPlace): void {
  if (!appLaunchAllowed(place)) throw new AppLaunchRefused(action)
}

/** Allowed everywhere, as running a plain script opens nothing. */
export const runtimeScriptModeBinary = (): string => process.execPath

/** The executable that runs the application's main script. */
export function runtimeBinary(place?: LaunchPlace): string {
  refuseUnlessAllowed('starting the app runtime', place)
  return runtimeScriptModeBinary()
}

/** The launcher that builds missing files and then starts the application. */
export function runtimeShim(repoRoot: string, place?: LaunchPlace): string {
  refuseUnlessAllowed('starting the app runtime', place)
  return join(repoRoot, 'tools/start.mjs')
}

/** Passes the permission on, so that a script that runs again inside the application passes its own guard. */
export const launchEnv = (
  env: NodeJS.ProcessEnv,
  extra: NodeJS.ProcessEnv = {},
  platform?: NodeJS.Platform,
): NodeJS.ProcessEnv => ({
  ...env,
  ...extra,
  ...(appLaunchAllowed({ env, platform }) && { [ALLOW_ENV]: '1' }),
})
