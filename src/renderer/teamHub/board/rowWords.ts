/** The words and tones of a row of the board. */
import type { TeamHubSimRow, TeamHubSimState } from '../../../lib/teamHub/model'
import { waitsOnPerson } from '../../../lib/teamHub/model/board/simState'
import { joinParts } from '../../../lib/teamHub/model/shared/text'
import type { ProjectMemberLoopStatus } from '../../../types'
import { humanizeWorkLine } from './workLines'

export type Tone = 'accent' | 'danger' | 'success' | 'warning' | 'muted' | 'dim'
export type PrimaryState = 'Failed' | 'Sleeping' | 'Asleep' | 'Needs you' | 'Starting' | 'Holding' | 'Working'

/** The result of the person's last press. */
export interface MemberRowAction {
  state: 'working' | 'waiting' | 'failed' | 'paused' | 'sleeping' | 'waking'
  label: string
  updatedAt: number
}

const WORD_OF_ACTION: Partial<Record<MemberRowAction['state'], PrimaryState>> = {
  failed: 'Failed',
  sleeping: 'Sleeping',
  paused: 'Asleep',
  waiting: 'Needs you',
  waking: 'Starting',
}

const TONES: Partial<Record<TeamHubSimState | PrimaryState, Tone>> = {
  'Needs you': 'accent',
  Blocked: 'danger',
  Failed: 'danger',
  Working: 'success',
  Starting: 'success',
}

/** About tasks. Who is running at this moment is told by the list of teammates. */
const MEANINGS: Partial<Record<TeamHubSimState | PrimaryState, string>> = {
  Working: 'A task of theirs is in work',
  Holding: 'They keep working by themselves, and have nothing to do right now',
  Asleep: 'They work when you ask them to',
  'Needs you': 'They wait for an answer from you',
}

export const meaningOf = (state: TeamHubSimState | PrimaryState): string | undefined => MEANINGS[state]

export const toneOf = (state: TeamHubSimState | PrimaryState): Tone => TONES[state] ?? 'muted'

export function memberRowPrimaryState(
  { state }: Pick<TeamHubSimRow, 'state'>,
  action: Pick<MemberRowAction, 'state'> | undefined,
  awake: boolean,
  operating: boolean,
): PrimaryState {
  const word = action && WORD_OF_ACTION[action.state]
  if (word) return word
  if (waitsOnPerson(state)) return 'Needs you'
  if (state === 'Waiting') return 'Holding'
  if (action?.state === 'working' || state === 'Working' || (operating && !awake)) return 'Working'
  return awake ? 'Holding' : 'Asleep'
}

export function memberRowStatusLine(row: TeamHubSimRow, word: PrimaryState, running: boolean): string {
  const proof = hasProof(row) ? humanizeWorkLine(proofText(row)) : ''
  const latest = proof && `Latest: ${proof}`
  const lines: Record<PrimaryState, string> = {
    Starting: running ? 'Running' : 'Starting',
    Working: proof || 'Running',
    Holding: latest || 'Idle',
    Sleeping: '',
    'Needs you': row.reviewGate ? `Accept for +${row.reviewGate.suggestedValue} REP` : waitingLine(row),
    Failed: 'Try again when ready.',
    Asleep: latest || waitingLine(row),
  }
  return joinParts([row.cycleLabel, lines[word]])
}

function waitingLine({ source, state }: TeamHubSimRow): string {
  if (waitsOnPerson(state)) return 'Waiting for your answer'
  return source === 'backend' ? 'Works in the cloud only' : 'Ready when you are'
}

export function memberLoopStateChip(state?: ProjectMemberLoopStatus['state']): { label: string; tone: Tone } {
  if (state === 'working' || state === 'done')
    return { label: state === 'done' ? 'Done' : 'Working', tone: 'success' }
  if (state === 'needs_you' || state === 'blocked') return { label: 'Needs you', tone: 'warning' }
  return { label: state === 'waiting' ? 'Waiting' : 'Asleep', tone: 'muted' }
}

/** The rest of the detail is for the search. */
export const roleOf = ({ detail, actorKind }: TeamHubSimRow): string =>
  actorKind === 'project'
    ? 'Work of the project'
    : detail?.split(' · ')[0] || (actorKind === 'member' ? 'Team member' : 'Teammate')

/** A proof may only name its receipt's file, which tells a person nothing. */
export const proofText = ({ proof }: TeamHubSimRow): string =>
  /^\w+: nuvro\/runs\/\S+$/.test(proof) ? 'Receipt saved' : proof.replace(/^Proof status: /, '')

export const metaLine = (row: TeamHubSimRow): string => joinParts([roleOf(row), row.cycleLabel, row.engine])

const hasProof = ({ proof }: TeamHubSimRow) =>
  proof !== '' &&
  !/^(?:Proof status: )?(?:no (?:task )?proof|no validation|validation pending|no receipt|the run is still)/i.test(
    proof,
  )
