import type { ComponentType } from 'react'
import type { SettingsBlock, SettingsSection } from '../frame/slots/contribution'
import { lazyView } from '../ui'

/** For a contribution: a block whose code comes when the page is idle. */
export const settingsBlock = (
  section: SettingsSection,
  load: () => Promise<ComponentType>,
): SettingsBlock => ({
  section,
  Content: lazyView(load),
})
