/** Hiring and archiving, with all that follows from them for chats and places. */
import type { Bridge } from '../../../bridge/page'
import { refuse } from '../../lib/base/answers'
import { codeOf, messageOf } from '../../lib/base/errors'
import { HOME_PLAYER_NAME, HOME_PLAYER_SLUG } from '../../lib/homePlayer/identity'
import { isChatOfMember } from '../../lib/threads/memberRooms'
import type {
  ArchiveProjectMemberResult,
  Backend,
  CreateProjectMemberResult,
  ProjectMemberContract,
} from '../../types'
import { DEFAULT_MEMBER, type DeskThreads, deskThreadsOf } from '../chat/desks/deskThreads'
import type { Chats } from '../chat/model'
import { stopChatsOf } from '../chat/stopChats'
import type { Navigation } from '../frame/navigation/navigation'
import { perWindow } from '../frame/workbench/perWindow'
import type { Projects } from '../projects/projects'
import { type TeamPanel, teamPanelOf } from '../teamHub/state/teamPanel'
import { memberHelloMessage } from './hiring/firstMeeting'

const BUSY = 'Team is busy'
const NOT_CREATED = 'Could not create teammate.'
const NOT_ARCHIVED = 'Could not archive teammate.'

export interface TeammatesNeeds {
  bridge: Pick<Bridge, 'createProjectMember' | 'archiveProjectMember'>
  projects: Pick<Projects, 'find' | 'load'>
  chats: Chats
  desks: Pick<DeskThreads, 'openMemberDeskThread'>
  navigation: Navigation
  panel: TeamPanel
  stopChats(threadIds: string[]): void
}

/** What becomes of the tasks that a member still holds. */
type OpenWork = Pick<Parameters<Bridge['archiveProjectMember']>[0], 'taskAction' | 'target'>

export const teammatesOf = perWindow(workbench => {
  const { bridge, projects, chats, navigation } = workbench
  return createTeammates({
    bridge,
    projects,
    chats,
    navigation,
    desks: deskThreadsOf(workbench),
    panel: teamPanelOf(workbench),
    stopChats: stopChatsOf(workbench),
  })
})

export function createTeammates({
  bridge,
  projects,
  chats,
  desks,
  navigation,
  panel,
  stopChats,
}: TeammatesNeeds) {
  const placeNow = () => navigation.state.getState().place
  const tell = panel.setCommandNotice
  const isBusy = () => panel.state.getState().commandBusy

  /** A project may get its folder with its first member. */
  async function pathOf(projectId: string): Promise<string | undefined> {
    if (!projects.find(projectId)?.path) await projects.load()
    return projects.find(projectId)?.path
  }

  async function whileBusy<Result>(
    notice: string,
    failure: string,
    work: () => Promise<Result>,
  ): Promise<Result> {
    panel.setCommandBusy(true)
    tell(notice)
    try {
      return await work()
    } catch (error) {
      tell(messageOf(error, failure))
      throw error
    } finally {
      panel.setCommandBusy(false)
    }
  }

  async function createTeammate(
    projectId: string,
    contract: ProjectMemberContract,
    engine?: Backend,
  ): Promise<CreateProjectMemberResult> {
    const project = projects.find(projectId)
    if (!project) return refuse('No workspace selected')
    if (isBusy()) return refuse(BUSY)
    return whileBusy('Creating teammate…', NOT_CREATED, async () => {
      const result = await bridge.createProjectMember({
        projectPath: project.path ?? '',
        projectId,
        contract,
      })
      if (!result.slug) throw Object.assign(new Error(result.error || NOT_CREATED), { code: result.code })
      if (!(await pathOf(projectId))) throw new Error('Could not prepare teammate workspace')
      // The teammate exists, whether or not the team can be read just now.
      await panel.reloadProjectTeam(projectId)
      await welcome(projectId, result.slug, contract, engine)
      tell(`Created ${contract.name}.`)
      return result
    }).catch(error => refuse(messageOf(error, NOT_CREATED), codeOf(error)))
  }

  /** Takes the person to the new desk, unless they have gone to another project. */
  async function welcome(
    projectId: string,
    slug: string,
    { name, setup }: ProjectMemberContract,
    engine?: Backend,
  ) {
    const isCurrent = () => placeNow().projectId === projectId
    const threadId = await desks.openMemberDeskThread(projectId, slug, { title: name, engine, isCurrent })
    if (!threadId) return
    if (setup)
      await chats.editMessages(projectId, threadId, said =>
        said.length > 0 ? said : [memberHelloMessage(name)],
      )
    const mainView = placeNow().mainView === 'teamHub' ? 'teamHub' : 'teamChat'
    if (isCurrent()) navigation.go({ mainView, memberSlug: slug, threadId })
  }

  /** An answer that lists tasks asks what becomes of them. Any other failure rejects. */
  async function archiveTeammate(
    projectId: string,
    slug: string,
    openWork: OpenWork = {},
  ): Promise<ArchiveProjectMemberResult> {
    const projectPath = await pathOf(projectId)
    if (!projectPath) throw new Error('Select a local workspace first')
    if (isBusy()) return refuse(BUSY)
    const name = slug === HOME_PLAYER_SLUG ? HOME_PLAYER_NAME : panel.findMember(projectId, slug)?.name
    return whileBusy(`Archiving ${name ?? 'teammate'}...`, NOT_ARCHIVED, async () => {
      await stopReplies(projectId, slug)
      const reason = 'Archived from Team member surface'
      const result = await bridge.archiveProjectMember({
        ...openWork,
        name,
        projectId,
        projectPath,
        slug,
        reason,
      })
      if (!result.ok && !result.tasks?.length) throw new Error(result.error || NOT_ARCHIVED)
      if (result.ok) await forget(projectId, slug)
      tell(result.ok ? `Archived ${name ?? 'teammate'}.` : result.error || NOT_ARCHIVED)
      return result
    })
  }

  async function stopReplies(projectId: string, slug: string): Promise<void> {
    // Another window may have made chats.
    await chats.loadThreads(projectId).catch(() => {})
    const known = chats.state.getState().threadsByProject[projectId] ?? []
    stopChats(known.filter(row => isChatOfMember(row, slug)).map(({ id }) => id))
  }

  async function forget(projectId: string, slug: string): Promise<void> {
    const showsMember = (place = placeNow()) => place.projectId === projectId && place.memberSlug === slug
    if (showsMember()) navigation.go({ mainView: 'teamChat', memberSlug: DEFAULT_MEMBER, threadId: '' })
    navigation.forget(showsMember)
    const { teamByProject } = panel.state.getState()
    panel.setProjectTeam(projectId, teamByProject[projectId]?.filter(member => member.slug !== slug) ?? [])
    await Promise.allSettled([panel.loadProjectTeam(projectId), chats.loadThreads(projectId)])
  }

  return { createTeammate, archiveTeammate }
}
