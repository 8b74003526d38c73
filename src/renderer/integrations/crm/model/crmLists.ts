/** The lists that the signed-in person can use, which of them is open, and a desk for each. */
import { createStore } from 'zustand/vanilla'
import type { CrmFailure, CrmWorkspace, CrmWorkspacesOk } from '../../../../types'
import { windowStorage } from '../../../windowStorage'
import type { CrmWorkspaceApi } from './crmDeskClient'
import { createDesk, type Desk } from './desk'

/** No workspace id contains a colon. */
export const OWN_LIST = ':own'
export const LOCAL_CRM = ':local'

interface ListsState {
  lists?: CrmWorkspacesOk
  failure?: CrmFailure
  chosen: string
  installing?: boolean
  installError?: string
}

export type CrmLists = ReturnType<typeof createCrmLists>

export function createCrmLists(api: CrmWorkspaceApi, person: string) {
  const choiceKey = `tarquen:crm-list:v1:${person}`
  const state = createStore<ListsState>(() => ({ chosen: windowStorage.read(choiceKey) ?? '' }))
  const desks = new Map<string, Desk>()

  async function load(): Promise<void> {
    const lists = await api.listWorkspaces()
    if (!lists.ok) return state.setState({ failure: lists })
    const { chosen } = state.getState()
    const isOffered = [OWN_LIST, LOCAL_CRM, ...lists.workspaces.map(({ businessId }) => businessId)].includes(
      chosen,
    )
    state.setState({ lists, failure: undefined, chosen: isOffered ? chosen : firstWithPeople(lists) })
  }

  function choose(chosen: string): void {
    windowStorage.write(choiceKey, chosen)
    state.setState({ chosen, installError: undefined })
  }

  function deskOf(list: string): Desk {
    if (!desks.has(list))
      desks.set(list, createDesk(api.deskFor(list === OWN_LIST ? null : list), `crm:${person}:${list}`))
    return desks.get(list)!
  }

  return {
    state,
    load,
    choose,
    deskOf,

    /** A notice doesn't name the list: this uses one with the person in it, else the open one. */
    async showPerson(id: string): Promise<void> {
      if (!state.getState().lists) await load()
      const { chosen } = state.getState()
      const hasPerson = (list: string) =>
        desks
          .get(list)
          ?.state.getState()
          .rows?.some(({ person }) => person.id === id)
      const list = [chosen, ...desks.keys()].find(hasPerson) ?? chosen
      if (!list || list === LOCAL_CRM) return
      choose(list)
      deskOf(list).select(id)
    },

    async install({ businessId }: CrmWorkspace): Promise<void> {
      state.setState({ installing: true, installError: undefined })
      const answer = await api.install(businessId)
      if (answer.ok) await load()
      state.setState({ installing: false, installError: answer.ok ? undefined : answer.error })
    },

    abandon(): void {
      for (const desk of desks.values()) desk.abandon()
    },
  }
}

const firstWithPeople = ({ personal, workspaces }: CrmWorkspacesOk) =>
  (personal.leadCount === 0 && workspaces.find(({ leadCount }) => leadCount > 0)?.businessId) || OWN_LIST
