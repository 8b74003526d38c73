/** What a hidden copy of the application answers where the shell would show, sound or ask something. */

const nothing = () => {}

const QUIET_ANSWERS = {
  BrowserWindow: {
    show: nothing,
    showInactive: nothing,
    focus: nothing,
    moveTop: nothing,
    flashFrame: nothing,
    maximize: nothing,
    restore: nothing,
    setFullScreen: nothing,
    setSimpleFullScreen: nothing,
  },
  app: {
    focus: nothing,
    show: nothing,
    setAsDefaultProtocolClient: () => false,
    setLoginItemSettings: nothing,
    setBadgeCount: () => false,
  },
  dock: {
    show: async () => {},
    bounce: () => -1,
    setBadge: nothing,
    setIcon: nothing,
    setMenu: nothing,
  },
  Notification: { show: nothing },
  globalShortcut: { register: async () => false, registerAll: nothing },
  shell: {
    openExternal: async () => {},
    openPath: async () => '',
    showItemInFolder: nothing,
    beep: nothing,
  },
  dialog: {
    showMessageBox: async (...call: unknown[]) => ({ response: cancelAnswer(call), checkboxChecked: false }),
    showMessageBoxSync: (...call: unknown[]) => cancelAnswer(call),
    showOpenDialog: async () => ({ canceled: true, filePaths: [] }),
    showOpenDialogSync: nothing,
    showSaveDialog: async () => ({ canceled: true, filePath: '' }),
    showSaveDialogSync: nothing,
    showErrorBox: nothing,
  },
  systemPreferences: { askForMediaAccess: async () => false },
  desktopCapturer: { getSources: async () => [] },
}

/** The shell's objects as far as they exist. Windows and notifications are given by their class. */
export type HidableObjects = { [Name in keyof typeof QUIET_ANSWERS]?: object }

const calls = Object.entries(QUIET_ANSWERS).flatMap(([object, answers]) =>
  Object.entries(answers).map(([call, answer]) => ({ object: object as keyof HidableObjects, call, answer })),
)

export const HIDDEN_CALLS: readonly string[] = calls.map(({ object, call }) => `${object}.${call}`)

/** Silences what the shell offers, and tells which calls those were. */
export function hideCalls(objects: HidableObjects): string[] {
  return calls
    .filter(({ object, call, answer }) => replaceCall(objects[object], call, answer))
    .map(({ object, call }) => `${object}.${call}`)
}

function replaceCall(object: object | undefined, call: string, answer: unknown): boolean {
  const target = typeof object === 'function' ? object.prototype : object
  if (!target || !(call in target)) return false
  // An object that is locked against changes still answers through the one from which it inherits the call.
  const holders = [target, Object.getPrototypeOf(target)]
  return holders.some(
    holder => holder && call in holder && Reflect.set(holder, call, answer) && target[call] === answer,
  )
}

/** The number of the button that stands for no. */
function cancelAnswer(call: unknown[]): number {
  const options = call.find(hasButtons)
  if (!options) return 0
  return Number.isInteger(options.cancelId)
    ? Number(options.cancelId)
    : Math.max(0, options.buttons.length - 1)
}

const hasButtons = (value: unknown): value is { buttons: unknown[]; cancelId?: unknown } =>
  Array.isArray((value as { buttons?: unknown } | null)?.buttons)
