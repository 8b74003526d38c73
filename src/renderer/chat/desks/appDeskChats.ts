/** The chats beside the calendar, the inbox, the CRM and Studio: one for each of them in every project. */
import { createStore } from 'zustand/vanilla'
import type { Attachment, Backend } from '../../../types'
import { perWindow } from '../../frame/workbench/perWindow'
import { useWorkbench } from '../../frame/workbench/useWorkbench'
import type { Chats } from '../model'
import type { SendOptions } from '../model/chatState'
import { appDeskKey } from '../model/deskKey'

export const APP_DESK_TITLES = { calendar: 'Calendar', inbox: 'Inbox', crm: 'CRM', studio: 'Studio' }
export type AppDesk = keyof typeof APP_DESK_TITLES

export interface AppDeskChatsNeeds {
  chats: Pick<Chats, 'send' | 'startOver' | 'stopThread'>
  activeProjectId: () => string
  defaultEngine: () => Backend
}

const appDeskChatsOf = perWindow(({ chats, navigation, engines }) =>
  createAppDeskChats({
    chats,
    activeProjectId: () => navigation.state.getState().place.projectId,
    defaultEngine: () => engines.state.getState().defaults.backend,
  }),
)

export const useAppDeskChats = () => appDeskChatsOf(useWorkbench())

export function createAppDeskChats({ chats, activeProjectId, defaultEngine }: AppDeskChatsNeeds) {
  const panel = createStore(() => ({ isOpen: false }))

  function deskOf(app: AppDesk) {
    const projectId = activeProjectId()
    const deskKey = appDeskKey(projectId, app)
    return { projectId, deskKey, title: APP_DESK_TITLES[app], context: { deskKey } }
  }

  async function send(
    app: AppDesk,
    text: string,
    engine: Backend,
    attachments: Attachment[] = [],
    more: SendOptions = {},
  ): Promise<string> {
    const { projectId, deskKey, title, context } = deskOf(app)
    if (!projectId) return ''
    const options = { ...more, targetBackend: engine, threadTitle: title, nuvroContext: context }
    return chats.send(text, attachments, projectId, deskKey, options)
  }

  return {
    /** Whether the app that is shown has its `DeskChatPanel` beside it. */
    panel,
    send,

    /** A question from the app itself. The panel opens for the answer. */
    async ask(app: AppDesk, text: string, engine = defaultEngine(), options?: SendOptions): Promise<string> {
      if (!activeProjectId()) throw new Error('Choose a project first.')
      panel.setState({ isOpen: true })
      return send(app, text, engine, [], options)
    },

    /** False when the conversation couldn't be kept: it stays then. */
    async newChat(app: AppDesk): Promise<boolean> {
      const { projectId, deskKey, title, context } = deskOf(app)
      return projectId !== '' && chats.startOver(projectId, deskKey, { title, context })
    },

    stop: (app: AppDesk): void => chats.stopThread(deskOf(app).deskKey),
  }
}
