import type { ComponentType } from 'react'
import { lazyView } from './failures/lazyView'
import type { MainView } from './mainView'

/** The screen of each main view. An area enters its own here; until then the chats stand in for it. */
export const mainScreens: { readonly [View in MainView]?: ComponentType } = {
  chat: lazyView(() => import('./chatScreen/ChatScreen').then(({ ChatScreen }) => ChatScreen)),
}

export const builtMainView = (view: MainView): MainView => (mainScreens[view] ? view : 'chat')
