/** Tells leftovers, which the hub's lists leave out, from runs that still matter. */
import { joinParts } from '../shared/text'
import type { TeamHubRun, TeamHubValidation } from '../types'

type RunWords = Partial<Pick<TeamHubRun, 'title' | 'detail' | 'quickLine'>>
type RunOutcome = Pick<TeamHubRun, 'state'> & {
  validation: Pick<TeamHubValidation, 'state'> & Partial<TeamHubValidation>
}
type MissionRun = Pick<TeamHubRun, 'id' | 'state' | 'missionAlwaysOn'>

const SMALL_TALK_GOAL =
  /^goal:\s*(?:hie?|hey|hello|yo|sup|gm|wh?at|who|(?:who|how) (?:r u|are you)|what'?s up)$/i
const SMALL_TALK_INPUT = /input:\s*(?:hie?|hey|hello|wat|who r u|how r u|whats up)\b/i
const RESOLVED =
  /\b(?:last event:\s*reviewed|superseded|duplicate continuation|do not work it separately|no implementation should proceed|blocked from public publish|already reviewed)\b/i

/** A greeting that was filed as a goal. */
export function teamHubRunIsSmallTalkArtifact({ title = '', detail, quickLine }: RunWords): boolean {
  if (!/^\s*goal:/i.test(title)) return false
  return SMALL_TALK_GOAL.test(title.trim()) || SMALL_TALK_INPUT.test(joinParts([detail, quickLine], ' '))
}

export function teamHubRunIsResolvedFailureArtifact(run: RunWords & RunOutcome): boolean {
  const { state, label, detail } = run.validation
  if (run.state !== 'needs' && state !== 'failed') return false
  return (
    state === 'passed' || RESOLVED.test(joinParts([run.title, run.detail, run.quickLine, label, detail], ' '))
  )
}

export const teamHubRunIsCompletedMissionArtifact = (run: MissionRun & RunOutcome): boolean =>
  isMission(run) && !run.missionAlwaysOn && (run.state === 'passed' || run.validation.state === 'passed')

/** A run with nothing left to do or see. */
export const isLeftOverRun = (run: TeamHubRun): boolean =>
  teamHubRunIsSmallTalkArtifact(run) ||
  teamHubRunIsResolvedFailureArtifact(run) ||
  teamHubRunIsCompletedMissionArtifact(run)

export const teamHubRunIsRunnableMission = (run: MissionRun): boolean =>
  isMission(run) &&
  (run.state === 'waiting' ||
    run.state === 'needs' ||
    (run.missionAlwaysOn === true && run.state === 'passed'))

const isMission = (run: MissionRun) => run.id.startsWith('mission:')
