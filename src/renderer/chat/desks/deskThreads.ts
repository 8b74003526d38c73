/** Opens the chat of a teammate, a feature or a task: the one that exists, else a new one under its fixed id. */

import type { Bridge } from '../../../../bridge/page'
import { oneLine } from '../../../lib/base/text/plainText'
import { HOME_PLAYER_NAME } from '../../../lib/homePlayer/identity'
import { memberThreadLabel } from '../../../lib/members/deskKey'
import { findMemberDeskThread } from '../../../lib/members/memberConversation'
import { taskThreadId } from '../../../lib/tasks/taskDisplay'
import type { Backend } from '../../../types'
import type { Navigation } from '../../frame/navigation/navigation'
import { perWindow } from '../../frame/workbench/perWindow'
import type { Chats, EngineChoice } from '../model'
import { deskKeyFor, featureDeskKey } from '../model/deskKey'

// As in `lib/members/identity.ts`, which a page can't import.
export const DEFAULT_MEMBER = 'nuvro'
export const HOME_PLAYER = 'home-player'

export interface DeskThreadsNeeds {
  bridge: Pick<Bridge, 'archiveThread'>
  chats: Chats
  navigation: Navigation
  firstProjectId: () => string | undefined
  engineDefaults: () => EngineChoice
}

export interface OpenMemberDesk {
  title?: string
  engine?: Backend
  /** Asked after every wait: the person may have gone on to another member. */
  isCurrent?: () => boolean
}

interface Task {
  taskId: string
  taskTitle?: string
}

export type DeskThreads = ReturnType<typeof createDeskThreads>

export const deskThreadsOf = perWindow(({ bridge, chats, navigation, projects, engines }) =>
  createDeskThreads({
    bridge,
    chats,
    navigation,
    firstProjectId: () => projects.state.getState().list?.[0]?.id,
    engineDefaults: () => engines.state.getState().defaults,
  }),
)

export function createDeskThreads({
  bridge,
  chats,
  navigation,
  firstProjectId,
  engineDefaults,
}: DeskThreadsNeeds) {
  /** When the list can't be read, the known one stays. */
  const reload = (projectId: string) => chats.loadThreads(projectId).catch(() => {})

  async function listed(projectId: string) {
    if (!chats.state.getState().threadsByProject[projectId]) await reload(projectId)
    return chats.state.getState().threadsByProject[projectId] ?? []
  }

  /** Answers the desk's thread id; nothing when it is no longer wanted or can't be read. */
  async function openMemberDeskThread(
    projectId: string,
    teamMember: string,
    { title, engine, isCurrent = () => true }: OpenMemberDesk = {},
  ): Promise<string | undefined> {
    const deskKey = deskKeyFor(projectId, teamMember)
    const found = findMemberDeskThread(await listed(projectId), teamMember, deskKey)
    if (!isCurrent()) return undefined

    const threadId = found?.id ?? deskKey
    const backend = teamMember === HOME_PLAYER ? 'home' : engine
    const desk = {
      title: teamMember === HOME_PLAYER ? HOME_PLAYER_NAME : title || teamMember.replace(/[-_]/g, ' '),
      context: { teamMember, deskKey },
      engine: backend && { backend },
    }
    const outcome = await chats.ensureThread(projectId, threadId, desk, isCurrent)
    if (!outcome) return undefined
    // The chat itself shows a failed save.
    if (outcome === 'made') await chats.persistThread(projectId, threadId).catch(() => {})
    if (isCurrent()) await reload(projectId)
    return isCurrent() ? threadId : undefined
  }

  /** Shows the desk, unless the person has gone elsewhere meanwhile. A desk that can't be read says so itself. */
  async function showMemberDesk(projectId: string, slug: string): Promise<void> {
    const { place } = navigation.state.getState()
    const isCurrent = () => navigation.state.getState().place === place
    const show = (threadId: string) => navigation.go({ mainView: 'chat', projectId, threadId })
    const threadId = await openMemberDeskThread(projectId, slug, {
      title: `Working with ${memberThreadLabel(slug)}`,
      isCurrent,
    })
    if (isCurrent()) show(threadId ?? deskKeyFor(projectId, slug))
  }

  /** Work on a feature always begins with an empty desk; its earlier chats go to the archive. */
  async function openFeatureDeskChat(projectId: string, feature: string): Promise<void> {
    const deskKey = featureDeskKey(projectId, feature)
    const earlier = (await listed(projectId)).filter(
      ({ id, archivedAt, nuvroContext }) =>
        id !== deskKey &&
        !archivedAt &&
        (nuvroContext?.feature === feature || nuvroContext?.deskKey === deskKey),
    )
    const desk = { title: `Working on ${feature}`, context: { feature, deskKey }, engine: engineDefaults() }
    if (!(await chats.startOver(projectId, deskKey, desk))) return
    navigation.go({ mainView: 'chat', projectId, threadId: deskKey })
    // A chat that another window edits can't be archived.
    await Promise.allSettled(earlier.map(({ id }) => bridge.archiveThread(projectId, id, true)))
    await reload(projectId)
  }

  /** Changes nothing on the screen. The chat is saved with its first message. */
  async function ensureTaskThread(project: string | undefined, { taskId, taskTitle = '' }: Task) {
    const projectId = project || navigation.state.getState().place.projectId || firstProjectId()
    if (!projectId || !taskId) return undefined
    const threadId = taskThreadId(projectId, taskId)
    await listed(projectId)
    await chats.ensureThread(projectId, threadId, {
      title: oneLine(taskTitle, 60) || 'Task',
      context: { linkedTasks: [{ taskId, title: taskTitle }] },
    })
    return { projectId, threadId }
  }

  async function openTaskThread(projectId: string | undefined, task: Task): Promise<void> {
    const chat = await ensureTaskThread(projectId, task)
    if (chat) navigation.go({ mainView: 'chat', ...chat })
  }

  /** A further chat with a member, beside its desk. With the product's own assistant that is any new chat. */
  const openMemberChatTab = (projectId: string, teamMember = DEFAULT_MEMBER): string =>
    teamMember === DEFAULT_MEMBER
      ? chats.newChat(projectId)
      : chats.newThread(projectId, { teamMember, deskKey: `t_member_${crypto.randomUUID()}` })

  return {
    openMemberDeskThread,
    showMemberDesk,
    openFeatureDeskChat,
    ensureTaskThread,
    openTaskThread,
    openMemberChatTab,
  }
}
