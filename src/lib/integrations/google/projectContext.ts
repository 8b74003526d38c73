/**
 * Decides for which business, if any, a window uses Google. The project only names it: for every action, the backend
 * must confirm that the person still belongs to it.
 */
import type { Project } from '../../../types'
import type { MainConfig } from '../../account/configuration'
import { createSingleFlights } from '../../base/async/singleFlight'
import type { GoogleContext, GoogleSessionCapture, GoogleSessionGuard } from './sessionGuard'

const CHANGED_MEANWHILE = 'The signed-in account changed while verifying this project.'

type Account = Pick<MainConfig, 'backendUrl' | 'authToken' | 'userId'>

interface Binding {
  businessId?: string
  workspaceId?: string | null
  /** The person who connected a local project to the business. */
  accountId?: string
}

export interface GoogleProjectContextNeeds {
  guard: Pick<GoogleSessionGuard, 'capture' | 'verify'>
  readProjectsAsync: () => Promise<Project[]>
  loadAccount: () => Promise<Account>
  /** Never from a cache. */
  fetchMemberships: (account: Account) => Promise<Binding[]>
}

export type GoogleProjectContext = ReturnType<typeof createGoogleProjectContext>

export function createGoogleProjectContext(needs: GoogleProjectContextNeeds) {
  const { guard, readProjectsAsync, loadAccount, fetchMemberships } = needs
  const projectOfWindow = new Map<number, string>()
  const shareCheck = createSingleFlights<string>()

  /** Why the person may not act for this business; empty if they may. */
  async function refusalOf(project: Project, binding: Binding, session: GoogleSessionCapture) {
    const account = await loadAccount()
    const { backendUrl, authToken: token, userId } = account
    const isBoundByAnother = project.kind !== 'cloud' && binding.accountId !== userId
    if (!(await guard.verify(session, { token, backendUrl })) || !token || !userId || isBoundByAnother)
      return 'Sign in to the account linked to this project.'

    const isMember = (await fetchMemberships(account)).some(
      ({ businessId, workspaceId }) =>
        businessId === binding.businessId && workspaceId === binding.workspaceId,
    )
    if (!binding.workspaceId || !isMember) return 'This project business membership could not be verified.'

    const after = await loadAccount()
    const isSame = after.authToken === token && after.userId === userId && after.backendUrl === backendUrl
    return isSame && (await guard.verify(session)) ? '' : CHANGED_MEANWHILE
  }

  async function contextOf(projectId: string): Promise<GoogleContext> {
    const refused = (error: string) => ({ ok: false, projectId, error })
    try {
      const session = await guard.capture()
      const personal = { ok: true, projectId, businessId: '', session }
      if (!projectId) return personal
      const project = (await readProjectsAsync()).find(({ id }) => id === projectId)
      if (!project) return refused('The selected project is no longer available.')
      const binding: Binding = (project.kind === 'cloud' ? project : project.cloudBusinessBinding) ?? {}
      const { businessId, workspaceId, accountId } = binding
      if (!businessId) return personal

      const key = JSON.stringify([projectId, project.kind, businessId, workspaceId, accountId, session])
      const refusal = await shareCheck(key, () => refusalOf(project, binding, session))
      if (refusal) return refused(refusal)
      return (await guard.verify(session)) ? { ...personal, businessId } : refused(CHANGED_MEANWHILE)
    } catch {
      return refused('Could not verify this project business. Try again.')
    }
  }

  return {
    /** Never fails. An empty project id means personal use; undefined means the window's project. */
    async capture(windowId: number, requestedProjectId?: unknown): Promise<GoogleContext> {
      const projectId = requestedProjectId ?? projectOfWindow.get(windowId)
      if (projectId === undefined) return { ok: false, error: 'Choose a project before using Google.' }
      return contextOf(String(projectId))
    },

    bind(windowId: number, projectId: string): Promise<GoogleContext> {
      projectOfWindow.set(windowId, projectId)
      return contextOf(projectId)
    },

    /** The context of the signed-in person, without a business. */
    personal: () => contextOf(''),
  }
}
