/**
 * Keeps an agent's or self-test's copy of the application out of the person's sight and hearing: no window, no focus,
 * no sound, no question, and an app-data folder of its own.
 */
import { asksForOwnUserData } from './explicitUserData'
import { type HidableObjects, hideCalls } from './hiddenCalls'
import { temporaryUserData } from './temporaryUserData'
import { decideInvisible, type InvisibleDecision, type Launch } from './testRun'

export interface HidableApp {
  readonly commandLine: { appendSwitch(name: string): void }
  whenReady(): Promise<unknown>
  /** The next two are macOS's. */
  setActivationPolicy?(policy: 'accessory'): void
  readonly dock?: { hide?(): void; setBadge?(text: string): void }
}

export interface InvisibleRunNeeds extends Launch {
  shell: HidableObjects & { app: HidableApp }
  makeFolder?: () => string
}

export interface InvisibleRun extends InvisibleDecision {
  /** What was changed, in the order in which it was. */
  patched: string[]
  isHidden: () => boolean
  /** Every new window's options pass through here. */
  invisibleWindowOptions: <Options extends WindowOptions>(options: Options) => Options
}

interface WindowOptions {
  show?: boolean
  skipTaskbar?: boolean
  paintWhenInitiallyHidden?: boolean
  webPreferences?: object
}

/** Comes before the browser starts, and before the lock and the app-data folder are chosen. */
export function installInvisibleRun({
  shell,
  makeFolder = temporaryUserData,
  ...launch
}: InvisibleRunNeeds): InvisibleRun {
  const decision = decideInvisible(launch)
  const { hidden } = decision
  return {
    ...decision,
    patched: hidden ? hide(shell, launch, makeFolder) : [],
    isHidden: () => hidden,
    invisibleWindowOptions: options => (hidden ? hiddenWindow(options) : options),
  }
}

function hide(
  shell: InvisibleRunNeeds['shell'],
  { env, argv, platform }: Launch,
  makeFolder: () => string,
): string[] {
  const { app } = shell
  const patched: string[] = []
  env.TARQUEN_BACKGROUND_WINDOW = '1'
  if (!asksForOwnUserData(argv, env))
    try {
      env.TARQUEN_USER_DATA_DIR = makeFolder()
      patched.push('own-user-data')
    } catch {
      // It stays hidden all the same, on the folder that the later steps choose.
    }
  if (platform === 'darwin') {
    leaveDock(app)
    app.whenReady().then(() => leaveDock(app))
    patched.push('accessory')
  }
  patched.push(...hideCalls({ ...shell, dock: app.dock }))
  app.commandLine.appendSwitch('mute-audio')
  return [...patched, 'muted']
}

function leaveDock(app: HidableApp) {
  app.setActivationPolicy?.('accessory')
  app.dock?.hide?.()
}

const hiddenWindow = <Options extends WindowOptions>(options: Options): Options => ({
  ...options,
  show: false,
  skipTaskbar: true,
  paintWhenInitiallyHidden: true,
  webPreferences: { ...options.webPreferences, backgroundThrottling: false },
})
