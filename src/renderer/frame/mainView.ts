/** What a window can show beside the list of its chats, and what of that the product offers. */

/** Each view with the switch that offers it. One without a switch is always there. */
const SWITCH_OF = {
  chat: undefined,
  teamChat: 'teamChat',
  teamHub: 'teamHub',
  tasks: 'tasks',
  missions: undefined,
  engines: 'engines',
  orb: 'orb',
  gmOrb: 'gmOrb',
  browser: 'browser',
  feed: 'feed',
  crm: undefined,
  dovuvuru: 'dovuvuruPreview',
  apps: undefined,
  nuvroGallery: undefined,
  inbox: undefined,
  calendar: undefined,
} as const

export type MainView = keyof typeof SWITCH_OF

type Switch = NonNullable<(typeof SWITCH_OF)[MainView]> | 'commandCenter' | 'newSession' | 'gmMode'

declare global {
  /** Set by a build with `TARQUEN_ALL_SURFACES=1`. */
  var __ALL_SURFACES__: boolean | undefined
}

export const showsAll = globalThis.__ALL_SURFACES__ === true

/** Compiled in. Several areas read it. */
export const desktopSurfaceVisibility: Readonly<Record<Switch, boolean>> = {
  teamHub: showsAll,
  teamChat: true,
  commandCenter: showsAll,
  tasks: showsAll,
  engines: showsAll,
  newSession: showsAll,
  orb: showsAll,
  gmOrb: true,
  browser: true,
  feed: true,
  dovuvuruPreview: true,
  gmMode: showsAll,
}

export const fallbackMainView = (visible = desktopSurfaceVisibility): MainView =>
  visible.teamChat ? 'teamChat' : 'chat'

/** The team chat shows a chat too: the desk of the selected teammate. */
export const showsChat = (view: MainView): boolean => view === 'chat' || view === 'teamChat'

/** The view that a stored or requested one stands for. Names of earlier versions and of settings are among them. */
export function normalizeMainView(view: string, visible = desktopSurfaceVisibility): MainView {
  if (view === 'projectHome') return fallbackMainView(visible)
  if (!isMainView(view)) return 'chat'
  const itsSwitch = SWITCH_OF[view]
  if (!itsSwitch || visible[itsSwitch]) return view
  return view === 'dovuvuru' ? 'chat' : fallbackMainView(visible)
}

const isMainView = (view: string): view is MainView => Object.hasOwn(SWITCH_OF, view)
