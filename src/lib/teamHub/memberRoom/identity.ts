/** Who a member is in a prompt. What its record doesn't say is taken from what the room last knew. */
import type { MemberIdentity, Message, ProjectTeamMember } from '../../../types'
import { cut } from '../commander/text'
import { anyOf } from '../commands/commandWords'

export type KnownMember = Partial<ProjectTeamMember>

const PLACEHOLDER = /^(?:(?:tbd|todo|placeholder|not defined|undefined|none)\.?)?$/i
const PUT_OFF = anyOf('to be defined|(?:define|set up) (?:this|the) mission|during setup|with you in chat')

export function memberMissionNeedsSetup(mission: string | undefined): boolean {
  const text = cut(mission, 500)
  return PLACEHOLDER.test(text) || PUT_OFF.test(text)
}

export function buildMemberIdentity(room: {
  member?: KnownMember
  messages?: readonly Message[]
  projectName?: string
}): MemberIdentity {
  const { member } = room
  const latest = room.messages?.findLast(({ meta }) => meta?.memberIdentity)?.meta?.memberIdentity
  const missionKnown = (member ?? latest)?.missionKnown === true
  const mission = cut(
    member?.mission === undefined
      ? latest?.mission || member?.description
      : member.mission || (missionKnown ? '' : latest?.mission),
    320,
  )
  const setupMode = missionKnown && memberMissionNeedsSetup(mission)
  const slug = cut(member?.slug || latest?.slug, 120)
  return {
    ...(slug && { slug }),
    name: cut(member?.name || latest?.name || member?.slug || 'Team member', 120),
    role: cut(member?.role || latest?.role || 'team member', 180),
    projectName: cut(room.projectName || latest?.projectName || 'this project', 160),
    mission: setupMode ? 'Not defined yet.' : mission || 'Mission unavailable.',
    missionKnown,
    setupMode,
  }
}
