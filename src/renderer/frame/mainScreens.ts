import type { ComponentType } from 'react'
import { ChatScreen } from './chatScreen/ChatScreen'
import type { MainView } from './mainView'

/**
 * The screen of each main view. An area enters its own here; until then the chats stand in for it. Windows begin with a
 * chat, so its code comes with the page; other screens are made with `lazyView`, which costs their first showing 0.3 s.
 */
export const mainScreens: { readonly [View in MainView]?: ComponentType } = {
  chat: ChatScreen,
}

export const builtMainView = (view: MainView): MainView => (mainScreens[view] ? view : 'chat')
