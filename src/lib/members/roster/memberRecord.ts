/** The record that every screen shows of a member, made from its files or from a row of the backend. */
import type { ProjectTeamMember } from '../../../types'
import { type Fields, listOf, recordOf } from '../../base/json/fields'
import { readFrontMatter } from '../../base/text/frontMatter'
import { slugPart } from '../identity'
import { normalizeMemberAlwaysOnState } from './alwaysOnState'
import { cleanText, firstValue, optionalBoolean } from './cleanFields'
import { normalizeMemberLoopStatus } from './loopStatus'
import { memberCurrentGoalFromNow, memberMissionFirstLine } from './memberLines'

export interface MemberFiles {
  slug: string
  /** `MEMBER.md`, `now.md` and `MISSION.md`. */
  raw: string
  nowRaw?: string
  missionRaw?: string
  missionKnown?: boolean
  loopStatus?: unknown
  alwaysOn?: unknown
  fallbackReason?: string
}

export function localMemberFromMemberFile(files: MemberFiles): ProjectTeamMember {
  const { raw, nowRaw = '', missionRaw = '', missionKnown = true, ...given } = files
  const { name, role, description, engine, agent } = readFrontMatter(raw).fields
  // Flags count at any depth, and also in the body.
  const flag = (key: string) => new RegExp(`^[ \\t]*${key}:[ \\t]*(true|false)[ \\t]*$`, 'im').exec(raw)?.[1]
  return annotateLocalProjectMember({
    ...given,
    name,
    role,
    description,
    engine: engine || agent,
    currentGoal: memberCurrentGoalFromNow(nowRaw),
    mission: memberMissionFirstLine(missionRaw),
    missionKnown,
    canRead: flag('can-read'),
    canPlan: flag('can-plan'),
    canExecute: flag('can-execute'),
    canApprove: flag('can-approve'),
  })
}

/** Anything that describes a member, as a member of the project's folder. */
export function annotateLocalProjectMember(described: object, fallbackReason = ''): ProjectTeamMember {
  const member = recordOf(described)
  const slug = cleanText(member.slug)
  return {
    slug,
    name: cleanText(member.name) || slug || 'Member',
    role: cleanText(member.role),
    description: cleanText(member.description),
    missionKnown: optionalBoolean(member.missionKnown ?? member.mission_known) === true,
    source: 'local',
    fallbackReason: cleanText(fallbackReason || member.fallbackReason),
    ...sharedFields(member),
  }
}

export const mapBackendMembersPayload = (payload: unknown): ProjectTeamMember[] =>
  listOf(recordOf(payload).members).map(row => backendMember(recordOf(row)))

function backendMember(row: Fields): ProjectTeamMember {
  const memberId = cleanText(row.member_id)
  const runtimeAgentId = cleanText(row.runtime_agent_id)
  const name = cleanText(row.display_name)
  const type = cleanText(row.member_type)
  const status = cleanText(row.status) || 'active'
  const surface = cleanText(row.surface)
  const lifecycle = cleanText(row.lifecycle)
  const runtime = runtimeAgentId && `runtime ${runtimeAgentId.slice(0, 8)}`
  const shared = sharedFields(row)
  return {
    slug: slugPart(memberId) || slugPart(runtimeAgentId) || slugPart(name) || 'backend-member',
    name: name || 'Member',
    role: cleanText(row.role) || type || 'member',
    description: dotted(`${type} member`.trim(), runtime, status, surface, lifecycle),
    missionKnown: optionalBoolean(row.mission_known ?? row.missionKnown) ?? shared.mission !== '',
    source: 'backend',
    memberId,
    runtimeAgentId,
    status,
    surface,
    lifecycle,
    ...shared,
  }
}

const sharedFields = (member: Fields) => ({
  engine: cleanText(member.engine),
  currentGoal: cleanText(firstValue(member, 'current_goal', 'currentGoal')),
  mission: cleanText(member.mission),
  canRead: optionalBoolean(member.can_read ?? member.canRead),
  canPlan: optionalBoolean(member.can_plan ?? member.canPlan),
  canExecute: optionalBoolean(member.can_execute ?? member.canExecute),
  canApprove: optionalBoolean(member.can_approve ?? member.canApprove),
  loopStatus: normalizeMemberLoopStatus(firstValue(member, 'loop_status', 'loopStatus')),
  alwaysOn: normalizeMemberAlwaysOnState(firstValue(member, 'always_on', 'alwaysOn')),
})

const dotted = (...pieces: string[]) => pieces.filter(Boolean).join(' · ')
