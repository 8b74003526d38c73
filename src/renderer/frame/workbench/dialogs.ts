import { createStore } from 'zustand/vanilla'
import type { SettingsSection } from '../slots/contribution'

/** Dialogs that one area opens and another draws, as an overlay made with `whileOpen`. */
export type DialogName =
  | 'palette'
  | 'cliSessions'
  | 'quickOpen'
  | 'projectPicker'
  | 'projectSwitcher'
  | 'settings'
  | 'desktopOrb'
  | 'newTeammate'

export type Dialogs = ReturnType<typeof createDialogs>

/** One dialog is open at a time. */
export function createDialogs() {
  const state = createStore<{ open?: DialogName; settingsSection?: SettingsSection }>(() => ({}))
  return {
    state,
    open: (name: DialogName) => state.setState({ open: name }),
    close: (name: DialogName) => state.setState(({ open }) => ({ open: open === name ? undefined : open })),
    toggle: (name: DialogName) => state.setState(({ open }) => ({ open: open === name ? undefined : name })),
    openSettings: (settingsSection?: SettingsSection) =>
      state.setState({ open: 'settings', settingsSection }),
  }
}
