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
/** "Try again elsewhere". Never 0, or a check that didn't run would read as passed. */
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

/** `CI` alone is no leave on a Mac: shipping sets it on a person's own. */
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

/** It takes both, so that another program's 75 stays a failure. */
export const skippedAppLaunch = (status: number | null, output: string): boolean =>
  status === APP_LAUNCH_SKIPPED_EXIT && output.includes(SKIP_PHRASE)

export function refuseUnlessAllowed(action: string, place?: LaunchPlace): void {
  if (!appLaunchAllowed(place)) throw new AppLaunchRefused(action)
}

/** Running a plain script opens nothing, so it is allowed everywhere. */
export const runtimeScriptModeBinary = (): string => process.execPath

/** The executable, for starting the application's main script. */
export function runtimeBinary(place?: LaunchPlace): string {
  refuseUnlessAllowed('starting the app runtime', place)
  return runtimeScriptModeBinary()
}

/** The launcher that builds what is missing and then becomes the application. */
export function runtimeShim(repoRoot: string, place?: LaunchPlace): string {
  refuseUnlessAllowed('starting the app runtime', place)
  return join(repoRoot, 'tools/start.mjs')
}

/** Hands the leave on, so that a script which runs again inside the application passes its own guard. */
export const launchEnv = (
  env: NodeJS.ProcessEnv,
  extra: NodeJS.ProcessEnv = {},
  platform?: NodeJS.Platform,
): NodeJS.ProcessEnv => ({
  ...env,
  ...extra,
  ...(appLaunchAllowed({ env, platform }) && { [ALLOW_ENV]: '1' }),
})
