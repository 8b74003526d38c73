/** The screens of apps whose manifest names a `native` view. A new built-in app needs one line here. */
import type { ComponentType } from 'react'
import type { AppDescriptor } from '../../types'
import type { Workbench } from '../frame'
import { lazyView } from '../ui'

/**
 * A screen fills the scrolling area below the bar with "← All apps" and the app's name, in the Apps view or in a pane
 * beside a chat. `apps-page` is the usual column in it. Each project mounts a new screen.
 */
export interface AppScreenProps {
  app: AppDescriptor
  projectPath?: string
  /** Returns to the gallery. */
  onBack: () => void
}

// biome-ignore format: one line for each app
export const builtInScreens: Readonly<Record<string, ComponentType<AppScreenProps>>> = {
  'all-work': lazyView(async () => (await import('./allWork/AllWorkScreen')).AllWorkScreen),
  'zero-dizevudi': lazyView(async () => (await import('./zeroDizevudi/ZeroDizevudiScreen')).ZeroDizevudiScreen),
  studio: lazyView(async () => (await import('./studio/ProducerConsole')).ProducerConsole),
  ambient: lazyView(async () => (await import('./ambient/AmbientModeScreen')).AmbientModeScreen),
  clock: lazyView(async () => (await import('./clock/ClockView')).ClockView),
  'divo-redud': lazyView(async () => (await import('./ideas/DivoRedud')).DivoRedud),
  'divuved-99': lazyView(async () => (await import('./divuved/Divuved99View')).Divuved99View),
  mind: lazyView(async () => (await import('./mind/MindView')).MindView),
}

/** Apps that have a place of their own in the window: their card leads there. */
// biome-ignore format: one line for each app
export const builtInPlaces: Readonly<Record<string, (workbench: Workbench) => void>> = {
  calendar: ({ navigation }) => navigation.go({ mainView: 'calendar' }),
  inbox: ({ navigation }) => navigation.go({ mainView: 'inbox' }),
  pindrell: async workbench => (await import('./whiteboard/whiteboard')).whiteboardOf(workbench).launchPindrellAction(),
  world: async workbench => (await import('../world/useLocalWorld')).localWorldOf(workbench).openWorld(),
}
