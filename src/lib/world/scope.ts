/**
 * A window learns of a project only while that is its current one, and under the sign-in with which it announced it.
 */
import type { Outcome, Project } from '../../types'
import { refuse } from '../base/answers'
import { demand } from '../base/errors'
import { hasText, recordOf } from '../base/json/fields'
import type { Page, PageMessage } from '../security/pages'

interface Binding {
  projectId: string
  generation: number
  session: unknown
}

export type WorldScope = Binding & Pick<Project, 'path' | 'kind'>

export interface WorldGuardNeeds {
  isTrustedSender(message: PageMessage): boolean
  /** Both by page id. */
  worldWindowBindings: ReadonlyMap<number, Binding>
  worldWindowScopeGenerations: ReadonlyMap<number, number>
  /** Also true if the person was signed out and still is. */
  verifySession(session: unknown): Promise<boolean>
  projectContextOf(page: Page): Promise<{ ok: boolean; projectId?: string }>
  readProjectsAsync(): Promise<Project[]>
  readFreshProjects(): Promise<Project[]>
  resolveProjectDirectory(path: unknown): Promise<string | null>
}

export type WorldGuard = ReturnType<typeof createWorldGuard>

export function createWorldGuard(needs: WorldGuardNeeds) {
  const { isTrustedSender, worldWindowBindings, worldWindowScopeGenerations, verifySession } = needs

  const worldRegisteredProject = async (id: string) => onlyLocalProject(await needs.readProjectsAsync(), id)

  /** The project's row, if the binding holds both before and after all waiting. */
  async function confirm(message: PageMessage, { projectId, generation, session }: Binding) {
    const holds = async () =>
      (await verifySession(session)) &&
      isTrustedSender(message) &&
      worldWindowScopeGenerations.get(message.sender.id) === generation
    if (!(await holds())) return null
    const context = await needs.projectContextOf(message.sender)
    if (!context.ok || context.projectId !== projectId) return null
    const project = await worldRegisteredProject(projectId)
    return (await holds()) ? project : null
  }

  async function captureWorldScope(message: PageMessage, projectId: unknown): Promise<WorldScope | null> {
    const binding = worldWindowBindings.get(message.sender.id)
    if (!binding || binding.projectId !== projectId) return null
    const project = await confirm(message, binding)
    return project && { ...binding, path: project.path, kind: project.kind }
  }

  const worldScopeCurrent = async (message: PageMessage, scope: WorldScope): Promise<boolean> =>
    isSamePlace(await confirm(message, scope), scope)

  /** Turns a reader into a request handler. The reader gets the project's folder, and throws if it has no answer. */
  function createWorldRosterHandler<Found extends object>(
    read: (root: string, input: Record<string, unknown>) => Promise<Found>,
    unavailableMessage: string,
  ) {
    async function guardedRead(payload: unknown, message: PageMessage) {
      const input = recordOf(payload)
      const { projectId } = input
      demand(hasText(projectId) && projectId.length <= 256, 'No project is named.')
      const scope = await captureWorldScope(message, projectId)
      const findProject = async () => onlyLocalProject(await needs.readFreshProjects(), projectId)
      const project = scope && (await findProject())
      const root = project && (await needs.resolveProjectDirectory(project.path))
      demand(scope && project && root && isTrustedSender(message), 'That is not the window’s project.')
      const found = await read(root, input)
      const holds = isSamePlace(await findProject(), project) && (await worldScopeCurrent(message, scope))
      demand(holds, 'The window has left the project.')
      return { ...found, ok: true as const }
    }
    return (payload: unknown, message: PageMessage): Promise<Outcome<Found>> =>
      guardedRead(payload, message).catch(() => refuse(unavailableMessage))
  }

  return { captureWorldScope, worldScopeCurrent, createWorldRosterHandler }
}

/** Null if two rows share the id. */
export function onlyLocalProject(projects: readonly Project[], id: string): Project | null {
  const [project, second] = projects.filter(row => row.id === id)
  return project && !second && project.kind !== 'cloud' && hasText(project.path) ? project : null
}

const isSamePlace = (now: Project | null, before: Pick<Project, 'path' | 'kind'>) =>
  now !== null && now.path === before.path && now.kind === before.kind
