/** The first project in view as a sports franchise that the signed-in person runs. */
import { hasText } from '../../../base/json/fields'
import { count } from '../../../base/lists'
import { memberRatingBound } from '../rooms/rating'
import { joinParts, namesPreview } from '../shared/text'
import { RUNNING_TASK_STATUSES, recordsIn, statusOf, taskIsPendingReviewCard } from '../tasks/taskFacts'
import type { TeamHubGmMode, TeamHubInput, TeamHubProject, TeamHubRoom, TeamHubRun } from '../types'
import { normalizeGmTime, taskCountsAsAcceptedProof } from './acceptance'
import { gmModeMorningLoopLine } from './morningLoop'
import { latestGmMovementLine } from './movement'
import { operatorLines } from './operatorLines'
import { bestPlays, visibleGmMemberLabel } from './plays'

const HOME_FRANCHISE = 'Nuvro Labs'
const SHOWN_MEMBERS = 4
const UNSTAFFED_OVR = 58

export function buildTeamHubGmMode(
  input: TeamHubInput,
  rooms: TeamHubRoom[],
  runs: TeamHubRun[],
): TeamHubGmMode {
  const [project] = input.projects
  const projectId = project?.id ?? rooms[0]?.projectId
  const members = rooms.filter(room => room.projectId === projectId && room.kind === 'member')
  const [nextPlay = null, ...secondaryPlays] = bestPlays(runs.filter(run => run.projectId === projectId))

  const tasks = recordsIn(input.taskProjection?.tasks)
  const accepted = tasks.filter(taskCountsAsAcceptedProof)
  const reviewCards = tasks.filter(taskIsPendingReviewCard)
  const statuses = tasks.map(statusOf)
  const claimed = count(statuses, status => RUNNING_TASK_STATUSES.has(status))
  const open = count(statuses, status => status === 'open')

  const careerXp = input.currentOperator?.careerXp
  const movement = latestGmMovementLine(accepted, careerXp?.latestAcceptedProof, project)
  const now = normalizeGmTime(input.now) || Date.now()
  const morning = gmModeMorningLoopLine({
    reviewCards,
    accepted,
    todayXp: careerXp?.todayXp ?? 0,
    nextPlay,
    movement,
    now,
  })
  const franchiseName = franchiseNameForProject(project)
  return {
    title: 'Where we are',
    franchiseName,
    ...operatorLines(input.currentOperator, input.defaultPlayerName),
    morningLoopLine: morning.line,
    morningLoopDetailLine: morning.detail,
    missionLine: nextPlay?.title || 'Create the next playable rep',
    missionDetailLine: nextPlay?.winCondition || 'One clear run, one proof receipt, one progress update.',
    scoreMovementLine: morning.progress || movement || 'Progress: waiting on accepted proof',
    scoreboardLine: `${franchiseName} Team OVR ${gmModeTeamOvr(members, accepted.length, claimed)} · current strength`,
    seasonLine:
      morning.season ||
      movement ||
      activityLine({ review: reviewCards.length, claimed, open }) ||
      'Recent movement: no accepted reps yet',
    rosterLine: members.length
      ? `Team member OVR ${gmModeMemberOvr(members)} · ${namesPreview(
          members.map(room => room.label),
          SHOWN_MEMBERS,
        )}`
      : 'Team member OVR pending · no members staffed yet',
    rosterReadinessLines: members.length
      ? members.slice(0, SHOWN_MEMBERS).map(readinessLine)
      : ['Builder: ready', 'Operator: ready'],
    receiptNeededLine: hasText(nextPlay?.proofLine)
      ? `Proof needed: ${nextPlay.proofLine}`
      : 'Proof needed: target, what happened, what changed, and next step.',
    nextPlay,
    secondaryPlays,
    emptyLine:
      'No next item is live. Start with one sentence in Commander; Nuvro will shape it before creating work.',
  }
}

function franchiseNameForProject(project?: TeamHubProject): string {
  const isOurOwn = /tarquen/i.test(joinParts([project?.id, project?.name, project?.path], ' '))
  return (!isOurOwn && project?.name) || HOME_FRANCHISE
}

const meanRating = (members: TeamHubRoom[]) =>
  members.reduce((sum, room) => sum + room.performance.overall, 0) / members.length

const gmModeMemberOvr = (members: TeamHubRoom[]) => memberRatingBound(meanRating(members))

const gmModeTeamOvr = (members: TeamHubRoom[], accepted: number, claimed: number) =>
  memberRatingBound(
    (members.length ? meanRating(members) : UNSTAFFED_OVR) + Math.min(8, 2 * accepted) + Math.min(5, claimed),
  )

const activityLine = (counts: Record<string, number>) =>
  joinParts(Object.entries(counts).map(([word, count]) => count > 0 && `${count} ${word}`))

const readinessLine = ({ label, actorId, pulse, loopReadiness }: TeamHubRoom) =>
  `${visibleGmMemberLabel(label, actorId)}: ${pulse.needsUser ? 'needs you' : loopReadiness.label}`
