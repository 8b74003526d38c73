/** The panes of macOS's System Settings in which the person gives the application its permissions. */
const pane = (name: string) => `x-apple.systempreferences:com.apple.preference.security?Privacy_${name}`

export const FULL_DISK_ACCESS_SETTINGS_URL = pane('AllFiles')
export const MICROPHONE_SETTINGS_URL = pane('Microphone')

export const COMPUTER_USE_PANES = {
  screen: pane('ScreenCapture'),
  accessibility: pane('Accessibility'),
}

export type ComputerUsePane = keyof typeof COMPUTER_USE_PANES
