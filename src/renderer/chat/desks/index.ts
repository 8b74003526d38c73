/** Chats that belong to something: a teammate, a feature, a task, or one of the life apps. */
import { lazyView } from '../../ui'

export { type AppDesk, useAppDeskChats } from './appDeskChats'
export { DEFAULT_MEMBER, type DeskThreads, deskThreadsOf } from './deskThreads'

export const DeskChatPanel = lazyView(async () => (await import('./DeskChatPanel')).default)
