/** The panes of macOS's System Settings in which the person gives the application its permissions. */
export const privacyPane = (name: string) =>
  `x-apple.systempreferences:com.apple.preference.security?Privacy_${name}`

export const FULL_DISK_ACCESS_SETTINGS_URL = privacyPane('AllFiles')
export const MICROPHONE_SETTINGS_URL = privacyPane('Microphone')

export const COMPUTER_USE_PANES = {
  screen: privacyPane('ScreenCapture'),
  accessibility: privacyPane('Accessibility'),
}

/** macOS gives a permission to whoever started us, and that program learns of it when it is opened anew. */
export const LISTED_AS =
  'macOS lists Nuvro as the app that you started it from, such as Terminal. Quit and reopen that app afterwards.'

export type ComputerUsePane = keyof typeof COMPUTER_USE_PANES
