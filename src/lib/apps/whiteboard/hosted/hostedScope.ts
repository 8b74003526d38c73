import type { Project } from '../../../../types'
import { hasText } from '../../../base/json/fields'
import { sha256 } from '../../../base/sha256'
import type { BoardScope } from '../../../browser/surface/options'

/** The cloud computer that stores a project's hosted board, and this person's storage partition for it. */
export function hostedScope(project: Partial<Project> | undefined, userId: unknown): BoardScope {
  const { kind, id, businessId, workspaceId, name } = project ?? {}
  if (kind !== 'cloud' || !isId(id) || !isId(businessId) || !isId(workspaceId))
    throw new Error('Connect this project to a Nuvro cloud computer, then try again.')
  if (!hasText(userId)) throw new Error('Sign in to Nuvro, then open Whiteboard again.')
  return {
    projectId: id,
    computer: {
      business_id: businessId,
      workspace_id: workspaceId,
      name: (name || 'Project computer').slice(0, 160),
    },
    partition: `persist:pindrell-${sha256(JSON.stringify([userId, businessId, workspaceId]))}`,
  }
}

const isId = (value: unknown): value is string =>
  typeof value === 'string' && /^[A-Za-z0-9][A-Za-z0-9_-]{0,127}$/.test(value)
