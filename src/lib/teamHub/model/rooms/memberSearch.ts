import { joinParts } from '../shared/text'
import type { TeamHubRoom } from '../types'

/** Each word of the query must occur in the room's texts. */
export function teamHubRoomMatchesMemberSearch(room: TeamHubRoom, query: string): boolean {
  const words = normalizeMemberSearch(query)
  if (!words) return true
  const text = teamHubMemberSearchText(room)
  return words.split(' ').every(word => text.includes(word))
}

export function teamHubMemberSearchText(room: TeamHubRoom): string {
  const { loopReadiness, pulse, loopStatus, performance } = room
  const lines = [
    [room.actorId, room.id, room.label, room.detail, room.quickLine],
    [room.source, room.engine, room.currentGoal, room.mission],
    [loopReadiness.label, loopReadiness.nextCheckLine, room.coordination.line],
    [pulse.roleLine, pulse.nowLine, pulse.workingOnLine, pulse.missionLine, pulse.currentWorkLine],
    [pulse.longTermGoalLine, pulse.nextMoveLine, pulse.needsLine, pulse.proofLine, pulse.steeringLine],
    [
      loopStatus?.wakeDecision,
      loopStatus?.wakeReason,
      loopStatus?.wakeNextCommand,
      loopStatus?.wakeReceiptPath,
    ],
    [performance.label, performance.trendLine, performance.nextImprovement],
    performance.attributes.map(({ label, score, line }) => `${label} ${score} ${line}`),
  ]
  return normalizeMemberSearch(joinParts(lines.flat(), ' '))
}

const normalizeMemberSearch = (text: string) =>
  text
    .trim()
    .toLowerCase()
    .replace(/[\s_-]+/g, ' ')
