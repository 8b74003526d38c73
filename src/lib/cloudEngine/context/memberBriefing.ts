/** Tells an engine which teammate it speaks as, so that it needn't read the member's files to find out. */
import { basename, join, resolve } from 'node:path'
import type { MemberIdentity } from '../../../types'
import { trimmedTextOf } from '../../base/json/fields'
import { capitalizeLabel } from '../../base/text/capitalizeLabel'
import { readFrontMatter } from '../../base/text/frontMatter'
import { CAN_HAND_OFF, CANNOT_HAND_OFF } from '../../members/handoffLines'
import { isChatSlug } from '../../members/identity'
import { PERSONA_HEADING } from '../../members/personaBlock'
import { memberMissionFirstLine } from '../../members/roster/memberLines'
import { readText } from '../../projects/ownFiles'
import { readByModel } from './backendCut'

const SEPARATOR = '\n\n---\n\n'
const DESK_MARK = '_team_'
const ROOM = /_room_[\w-]*$/

export interface BriefedMember extends MemberIdentity {
  projectPath?: string
  threadId?: string
}

export interface MemberTurn {
  cwd?: string
  memberSlug?: string | null
  threadId?: string
}

/** The slug that the window names, else the one in the id of a member's desk or room. */
export function memberSlugForNuvro2Turn(threadId: string, explicitSlug?: unknown): string | null {
  const valid = (slug: string) => (isChatSlug(slug) ? slug : null)
  const explicit = valid(trimmedTextOf(explicitSlug))
  if (explicit) return valid(explicit.replace(ROOM, '')) ?? explicit
  const mark = threadId.lastIndexOf(DESK_MARK)
  return mark < 0 ? null : valid(threadId.slice(mark + DESK_MARK.length).replace(ROOM, ''))
}

export const readableMemberName = (slug: string): string =>
  slug.split(/[-_]+/).filter(Boolean).map(capitalizeLabel).join(' ') || 'Team member'

/** A member whose files can't be read still has a name. */
export async function loadNuvro2MemberIdentity({
  cwd = '',
  memberSlug,
  threadId = '',
}: MemberTurn): Promise<BriefedMember | null> {
  const slug = memberSlugForNuvro2Turn(threadId, memberSlug)
  if (!slug) return null
  const projectPath = cwd.trim() && resolve(cwd)
  const place = { slug, projectPath, projectName: basename(projectPath) || 'this project', threadId }
  const read = (file: string) => readText(join(projectPath, 'nuvro/team', slug, file)).catch(() => null)

  const memberFile = projectPath ? await read('MEMBER.md') : null
  if (memberFile === null)
    return { ...place, name: readableMemberName(slug), role: 'team member', mission: '' }
  const { name, role, description = '' } = readFrontMatter(memberFile).fields
  const mission = memberMissionFirstLine((await read('MISSION.md')) ?? '') || description
  return { ...place, name: name || slug, role: role || 'team member', mission }
}

export function buildNuvro2MemberBriefing(
  member: BriefedMember | null,
  { supportsHandoff = true } = {},
): string {
  const name = member?.name.trim()
  if (!member || !name) return ''
  const { slug, projectPath, threadId } = member
  const project = member.projectName.trim() || 'this project'
  return [
    PERSONA_HEADING,
    `You are ${name} (${member.role.trim() || 'team member'}), a member of ${project}'s team.`,
    `Mission: ${member.mission.trim() || 'Mission unavailable.'}`,
    `Speak and act as ${name}.`,
    'Never introduce yourself as the underlying engine (Nuvro-2, Codex, Claude, Cursor, Grok); the engine is your motor, not your name.',
    'This injected identity is authoritative. Do not read MEMBER.md, MISSION.md, or team files merely to rediscover who you are; inspect them only when the requested work needs fresh file state.',
    supportsHandoff ? CAN_HAND_OFF : CANNOT_HAND_OFF,
    slug && `Canonical room: ${name} (${slug}) in ${project}.`,
    projectPath && `Project path: ${projectPath}.`,
    threadId && `Stable desk: ${threadId}.`,
  ]
    .filter(Boolean)
    .join('\n')
}

/** In a member's room the message names the member already. */
export const isIntroduced = (message: string): boolean => readByModel(message).includes(PERSONA_HEADING)

/** For an engine that can't hand work to a teammate. Outside a member's rooms the message stays as it is. */
export async function withMemberBriefing(message: string, turn: MemberTurn) {
  const member = await loadNuvro2MemberIdentity(turn)
  const briefing = buildNuvro2MemberBriefing(member, { supportsHandoff: false })
  const outboundMessage =
    briefing && !message.includes(PERSONA_HEADING) ? briefing + SEPARATOR + message : message
  return { outboundMessage, memberSlug: member?.slug ?? null }
}
