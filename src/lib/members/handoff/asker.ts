/**
 * In which project a team tool is called, and by whom. The calling chat tells it. What an engine says of itself, such as
 * a name in `from`, proves nothing.
 */
import { resolve } from 'node:path'
import type { Project } from '../../../types'
import { type Fields, trimmedTextOf } from '../../base/json/fields'
import type { EngineChat } from '../../engines/neighbours'
import { projectForMemberRoot } from '../../projects/projectForMemberRoot'
import { FRONT_DOOR_SLUG } from '../identity'

export interface Asker {
  root: string
  /** The teammate at whose desk the call was made. In any other chat it is the product's own assistant. */
  from: string
  isAtDesk: boolean
  threadId: string
}

/** Throws the sentence for the engine. */
export async function resolveAsker(
  projects: Project[],
  args: Fields,
  { threadId, folder }: Pick<EngineChat, 'threadId' | 'folder'>,
): Promise<Asker> {
  const chat = parseChatThread(threadId)
  const project =
    projects.find(({ id }) => id === chat?.projectId) ?? (await projectForMemberRoot(projects, folder))
  return askerIn(project?.path || listedFolder(projects, args), threadId)
}

export function askerIn(root: string, threadId: string): Asker {
  const slug = parseChatThread(threadId)?.slug
  return { root, from: slug ?? FRONT_DOOR_SLUG, isAtDesk: slug !== undefined, threadId }
}

/** A desk names its project and its member, the chat of a task only its project. */
function parseChatThread(threadId: string): { projectId: string; slug?: string } | null {
  const [, projectId, slug] =
    /^desk_(.+)_team_([\w-]+)$/.exec(threadId) ?? /^task_(.+)_[\dA-Z]{20,}$/.exec(threadId) ?? []
  return projectId ? { projectId, slug } : null
}

function listedFolder(projects: Project[], args: Fields): string {
  const given = trimmedTextOf(args.project_path)
  if (!given) throw new Error('Could not tell which project this chat is in. Pass project_path.')
  const folder = projects.find(({ path }) => path && resolve(path) === resolve(given))?.path
  if (!folder) throw new Error('That folder is not one of your Nuvro projects.')
  return folder
}
