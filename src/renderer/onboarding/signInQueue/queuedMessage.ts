/** The one message that waits in the window's storage until the person has signed in. */
import { hasText, listOf, numberOf, recordOf, textOf, trimmedTextOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import { fileNameOf } from '../../../lib/base/text/fileName'
import type { Attachment, Backend, Project } from '../../../types'
import { deskKeyFor } from '../../chat/model/deskKey'
import type { PageStorage } from '../onboardingProfile'

export const QUEUE_KEY = 'tarquen:talk-first-queue:v1'

export interface TalkFirstTarget {
  projectId: string
  threadId: string
  teamMember?: string
  deskKey?: string
}

export interface QueuedTalkFirstMessage extends TalkFirstTarget {
  text: string
  attachments: Attachment[]
  queuedAt: number
  /** Where it stands in the chat meanwhile. */
  messageIds?: string[]
  backend?: Backend
  modelText?: string
  memberSetup?: true
  /** The account whose sign-in had expired. Nobody else sends the message. */
  owner?: string
}

export function readQueuedTalkFirstMessage(storage?: PageStorage): QueuedTalkFirstMessage | undefined {
  const stored = recordOf(jsonOf(storage?.read(QUEUE_KEY) ?? ''))
  const { projectId, threadId, teamMember, deskKey, modelText, backend } = stored
  const [text, attachments] = [textOf(stored.text), normalizeTalkFirstAttachments(stored.attachments)]
  const messageIds = listOf(stored.messageIds).filter(hasText)
  if (!hasText(projectId) || !hasText(threadId) || (!text && attachments.length === 0)) return undefined
  return {
    projectId,
    threadId,
    text,
    attachments,
    queuedAt: numberOf(stored.queuedAt) ?? 0,
    ...(messageIds.length > 0 && { messageIds }),
    ...(hasText(teamMember) && { teamMember: teamMember.trim() }),
    ...(hasText(deskKey) && { deskKey: deskKey.trim() }),
    ...(hasText(modelText) && { modelText }),
    ...(hasText(backend) && { backend: backend as Backend }),
    ...(hasText(stored.owner) && { owner: stored.owner }),
    ...(stored.memberSetup === true && { memberSetup: true }),
  }
}

export const normalizeTalkFirstAttachments = (list: unknown): Attachment[] =>
  listOf(list).flatMap(entry => {
    const { name, kind, mimeType, sizeBytes, ...more } = recordOf(entry)
    const path = trimmedTextOf(more.path)
    if (!path) return []
    return {
      path,
      name: trimmedTextOf(name) || fileNameOf(path) || 'attachment',
      ...(hasText(kind) && { kind }),
      ...(hasText(mimeType) && { mimeType }),
      ...((numberOf(sizeBytes) ?? -1) >= 0 && { sizeBytes }),
    } as Attachment
  })

/** Where the message was written or, when that project can't take it any more, the person's desk in one that can. */
export function routeTalkFirstTarget(
  target: TalkFirstTarget,
  projects: readonly Project[],
  { openProjectId }: { openProjectId?: string },
): TalkFirstTarget {
  const teamMember = target.teamMember?.trim().toLowerCase() || 'nuvro'
  const usable = projects.filter(({ id, kind, path }) => id && (path || kind === 'cloud'))
  const preferred = usable.find(({ id }) => id === openProjectId) ?? usable[0]
  if (!preferred || usable.some(({ id }) => id === target.projectId))
    return { ...target, teamMember, deskKey: target.deskKey || deskKeyFor(target.projectId, teamMember) }
  const deskKey = deskKeyFor(preferred.id, teamMember)
  return { projectId: preferred.id, threadId: deskKey, deskKey, teamMember }
}
