/** The panes of System Settings. Their links are no web addresses, so only those of this table are ever opened. */
import {
  COMPUTER_USE_PANES,
  FULL_DISK_ACCESS_SETTINGS_URL,
  MICROPHONE_SETTINGS_URL,
  privacyPane,
} from '../../../security/privacyPanes'
import type { Desktop } from '../desktop'
import { type Done, rowOf } from '../outcome'

const pane = (id: string) => `x-apple.systempreferences:com.apple.${id}`

const VOICE_DESKTOP_SYSTEM_SETTING_URLS: Record<string, [label: string, url: string]> = {
  microphone: ['Microphone Privacy settings', MICROPHONE_SETTINGS_URL],
  accessibility: ['Accessibility Privacy settings', COMPUTER_USE_PANES.accessibility],
  full_disk_access: ['Full Disk Access Privacy settings', FULL_DISK_ACCESS_SETTINGS_URL],
  screen_recording: ['Screen Recording Privacy settings', COMPUTER_USE_PANES.screen],
  camera: ['Camera Privacy settings', privacyPane('Camera')],
  input_monitoring: ['Input Monitoring Privacy settings', privacyPane('ListenEvent')],
  automation: ['Automation Privacy settings', privacyPane('Automation')],
  displays: ['Displays settings', pane('Displays-Settings.extension')],
  sound: ['Sound settings', pane('Sound-Settings.extension')],
  keyboard: ['Keyboard settings', pane('Keyboard-Settings.extension')],
  bluetooth: ['Bluetooth settings', pane('BluetoothSettings')],
  network: ['Network settings', pane('Network-Settings.extension')],
  wifi: ['Wi-Fi settings', pane('wifi-settings-extension')],
  voice_control: ['Voice Control Accessibility settings', pane('Accessibility-Settings.extension')],
  siri: ['Siri settings', pane('Siri-Settings.extension')],
  spotlight: ['Spotlight settings', pane('Spotlight-Settings.extension')],
  control_center: ['Control Center settings', pane('ControlCenter-Settings.extension')],
  notifications: ['Notifications settings', pane('Notifications-Settings.extension')],
  focus: ['Focus settings', pane('Focus-Settings.extension')],
  mouse: ['Mouse settings', pane('Mouse-Settings.extension')],
  trackpad: ['Trackpad settings', pane('Trackpad-Settings.extension')],
  privacy_security: ['Privacy & Security settings', pane('settings.PrivacySecurity.extension')],
  appearance: ['Appearance settings', pane('Appearance-Settings.extension')],
  battery: ['Battery settings', pane('Battery-Settings.extension')],
  storage: ['Storage settings', pane('settings.Storage')],
  software_update: ['Software Update settings', pane('Software-Update-Settings.extension')],
  login_items: ['Login Items settings', pane('LoginItems-Settings.extension')],
  users_groups: ['Users & Groups settings', pane('Users-Groups-Settings.extension')],
  date_time: ['Date & Time settings', pane('Date-Time-Settings.extension')],
  internet_accounts: ['Internet Accounts settings', pane('Internet-Accounts-Settings.extension')],
  printers_scanners: ['Printers & Scanners settings', pane('Print-Scan-Settings.extension')],
  sharing: ['Sharing settings', pane('Sharing-Settings.extension')],
  wallpaper: ['Wallpaper settings', pane('Wallpaper-Settings.extension')],
  lock_screen: ['Lock Screen settings', pane('Lock-Screen-Settings.extension')],
  screen_time: ['Screen Time settings', pane('Screen-Time-Settings.extension')],
  time_machine: ['Time Machine settings', pane('Time-Machine-Settings.extension')],
}

export async function openVoiceSystemSetting({ mac, openExternal }: Desktop, target: string): Promise<Done> {
  const [label, url] = rowOf(VOICE_DESKTOP_SYSTEM_SETTING_URLS, target, 'Unsupported System Settings target.')
  mac.require(`${label} requires macOS.`)
  await openExternal(url)
  return { message: `Opened ${label}.`, url, label, observed: { target } }
}
