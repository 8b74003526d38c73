/** Which project a team tool is called in, and by whom: told by the calling chat, else by the arguments. */
import { resolve } from 'node:path'
import type { Project } from '../../../types'
import { type Fields, trimmedTextOf } from '../../base/json/fields'

export interface CallContext {
  /** Of the calling chat; empty when it isn't known. */
  threadId?: string
}

/** Throws the sentence for the engine. The asker may be empty. */
export function resolveCaller(projects: Project[], args: Fields, { threadId = '' }: CallContext) {
  const chat = parseChatThread(threadId)
  const root = projects.find(({ id }) => id === chat?.projectId)?.path || listedFolder(projects, args)
  return { root, from: trimmedTextOf(args.from) || chat?.slug || '' }
}

/** A desk names its project and its member, the chat of a task only its project. */
export function parseChatThread(threadId: string): { projectId: string; slug?: string } | null {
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
