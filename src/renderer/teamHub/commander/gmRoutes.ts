/**
 * "gm" and "wake up ada" do the same wherever they are typed: in a chat, on the hub or to the Commander. "Pause everybody"
 * and "put ada to sleep" are for the latter two.
 */
import { messageOf } from '../../../lib/base/errors'
import { parseNameAfterPrefix } from '../../../lib/teamHub/commander/greetings'
import { commandForm } from '../../../lib/teamHub/commander/text'
import {
  buildPersonDeskUnknownMemberReply,
  type GmRoute,
  parseGmCommand,
  parseSleepCommand,
  resolvePersonDeskGmRoute,
  shouldNoOpDuplicateOperateWake,
} from '../../../lib/teamHub/commands/gmRouting'
import type { ProjectTeamMember } from '../../../types'
import { stopChatsOf } from '../../chat/stopChats'
import type { Workbench } from '../../frame'
import { desktopSurfaceVisibility } from '../../frame/mainView'
import { memberActorId } from '../state/actorId'
import { memberRunsOf } from '../state/memberRuns'
import { activeRosterFailed, teamPanelOf } from '../state/teamPanel'

const WAKE = /^(?:gm|wake up)\b/i
const MAY_STOP = /^\s*(?:please )?(?:stop|pause|put)\b/i

/** Decides at once, by the words alone. Only the roster tells whether "gm Alice" is a route. */
export function mayBeGmRoute(text: string, deskMember?: string): boolean {
  const line = commandForm(text)
  return Boolean(
    resolvePersonDeskGmRoute(parseGmCommand(line, []), line, deskMember) || parseNameAfterPrefix(text, WAKE),
  )
}

/** Carries the line out and answers the reply; undefined if it is ordinary talk after all. */
export async function followGmRoute(
  workbench: Workbench,
  projectId: string,
  text: string,
  deskMember?: string,
): Promise<string | undefined> {
  const path = workbench.projects.find(projectId)?.path
  const members = path ? await workbench.bridge.listProjectTeam(path, true) : []
  const route = resolvePersonDeskGmRoute(routeOf(text, members), commandForm(text), deskMember)
  if (route?.kind === 'unknown-member') return buildPersonDeskUnknownMemberReply(route.token, members)
  if (route?.kind === 'gm-mode' && desktopSurfaceVisibility.gmMode) {
    workbench.navigation.go({ mainView: 'teamHub' })
    return 'Good morning. Team shows who works and what was done today.'
  }
  const member = route?.kind === 'wake' && members.find(({ slug }) => slug.toLowerCase() === route.slug)
  if (!member) return undefined

  const actorId = memberActorId(projectId, member.slug)
  if (shouldNoOpDuplicateOperateWake(route, actorId, memberRunsOf(workbench).state.getState().operating))
    return `${member.name} is already working.`
  const { memberActionsOf } = await import('../state/memberActions')
  const { ok, error } = await memberActionsOf(workbench).wakeMember(actorId)
  return ok ? `${member.name} is waking.` : error || `Could not wake ${member.name}.`
}

/**
 * Like "Sleep" on the hub, but also ends their work for the Commander. "Everybody" includes the Commander's own work,
 * and pauses the loop.
 */
export async function putToSleep(
  workbench: Workbench,
  projectId: string,
  text: string,
): Promise<string | undefined> {
  // Most lines are ruled out by their words.
  if (!MAY_STOP.test(text)) return undefined
  const panel = teamPanelOf(workbench)
  await panel.reloadProjectTeam(projectId)
  const called = parseSleepCommand(text, panel.state.getState().teamByProject[projectId] ?? [])
  if (!called) return undefined

  const { isEverybody, members } = called
  const failures: string[] = []
  if (isEverybody) {
    if (activeRosterFailed(panel.state.getState(), projectId))
      failures.push('Could not read who is in the team.')
    // The loop first, or it would wake the next one.
    await panel.controlLoopCadence('pause', projectId).catch(error => failures.push(messageOf(error)))
  }
  const { loadThreads, state } = workbench.chats
  // Other windows may have begun chats.
  await loadThreads(projectId).catch(error => failures.push(messageOf(error)))
  const { threadsByProject, contextByThread } = state.getState()
  const theirs = (threadsByProject[projectId] ?? []).filter(({ id, nuvroContext }) => {
    const { teamMember } = contextByThread[id] ?? nuvroContext ?? {}
    return id.startsWith('task_') && (isEverybody || members.some(({ slug }) => slug === teamMember))
  })
  stopChatsOf(workbench)(theirs.map(({ id }) => id))
  const { memberActionsOf } = await import('../state/memberActions')
  const { awake, operating, starting } = memberRunsOf(workbench).state.getState()
  for (const { slug, name, alwaysOn, loopStatus } of members) {
    const actorId = memberActorId(projectId, slug)
    const isAtWork = [awake, operating, starting].some(ids => ids.has(actorId))
    if (isEverybody && !isAtWork && !alwaysOn.on && !loopStatus?.running) continue
    const { ok, error } = await memberActionsOf(workbench).stopWork(actorId)
    if (!ok) failures.push(error || `Could not stop ${name}.`)
  }
  if (failures.length > 0) return failures.join(' ')
  if (isEverybody) return 'Everybody is asleep, and the loop is paused. "Resume the loop" lets it go on.'
  const names = new Intl.ListFormat('en-US').format(members.map(({ name }) => name))
  return `${names} ${members.length > 1 ? 'are' : 'is'} asleep.`
}

/** Finds members by slug or by shown name. */
function routeOf(text: string, members: ProjectTeamMember[]): GmRoute | null {
  const called = parseNameAfterPrefix(text, WAKE)?.toLowerCase()
  const member = members.find(({ slug, name }) =>
    [slug.toLowerCase(), name.toLowerCase()].includes(called ?? '\n'),
  )
  if (member) return { kind: 'wake', slug: member.slug.toLowerCase() }
  return parseGmCommand(
    commandForm(text),
    members.map(({ slug }) => slug),
  )
}
