/** What a window can show beside the list of its chats, and what of that the product offers. */

export type MainView =
  | 'chat'
  | 'teamChat'
  | 'teamHub'
  | 'tasks'
  | 'missions'
  | 'engines'
  | 'orb'
  | 'gmOrb'
  | 'browser'
  | 'feed'
  | 'crm'
  | 'dovuvuru'
  | 'apps'
  | 'nuvroGallery'
  | 'inbox'
  | 'calendar'

type Surface =
  | Exclude<
      MainView,
      'chat' | 'missions' | 'dovuvuru' | 'apps' | 'nuvroGallery' | 'inbox' | 'calendar' | 'crm'
    >
  | OtherSurface
type OtherSurface = 'dovuvuruPreview' | 'commandCenter' | 'newSession' | 'gmMode'

declare global {
  /** Set by a build with `TARQUEN_ALL_SURFACES=1`. */
  var __ALL_SURFACES__: boolean | undefined
}

export const showsAll = globalThis.__ALL_SURFACES__ === true

/** Compiled in. Several areas read it. */
export const desktopSurfaceVisibility: Readonly<Record<Surface, boolean>> = {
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
  switch (view) {
    case 'projectHome':
    case 'teamChat':
      return fallbackMainView(visible)
    case 'teamHub':
    case 'tasks':
    case 'engines':
    case 'orb':
    case 'gmOrb':
    case 'browser':
    case 'feed':
      return visible[view] ? view : fallbackMainView(visible)
    case 'dovuvuru':
      return visible.dovuvuruPreview ? view : 'chat'
    case 'crm':
    case 'missions':
    case 'apps':
    case 'nuvroGallery':
    case 'inbox':
    case 'calendar':
      return view
    default:
      return 'chat'
  }
}
