/** What is known of a run while it works. Everything in it is bounded, however much the run says. */
import type { MemberOperateProgress } from '../../../types'
import { textOf, trimmedTextOf } from '../../base/json/fields'
import { fileNameOf } from '../../base/text/fileName'
import { ellipsizeStart } from '../../base/text/plainText'
import { withoutEndMarks } from '../../memberRuns/story/sentences'
import type { MemberRunOutcome } from './outcome'
import { compact, sentence } from './runText'

const MAX_STEPS = 6
const THINKING_KEPT = 600
const NARRATION_MAX = 200
const PLAN_MAX = 180

export interface MemberRunState {
  runId: string
  slug: string
  startedAt: number
  updatedAt: number
  finishedAt: number | null
  goal: string
  next: string
  /** What will show that the work is done. */
  proof: string
  /** Newest first. */
  steps: string[]
  /** Counts those that fell off the list too. */
  stepCount: number
  /** The live sentence of the card. */
  narration: string
  thinkingBuffer: string
  errorLines: string[]
  /** The error line that says what went wrong. */
  errorLine: string
  errorFix: string
  stoppedByPerson: boolean
  status: 'starting' | 'working' | MemberRunOutcome['status']
  statusLabel: string
  /** The last sentence of the card. */
  summary: string
  receiptFinishedAt: string | null
  failureReason: string
  /** The same for runs that wait on the same thing. */
  waitKey: string
  seq: number
}

export interface RunStart {
  runId: string
  slug: string
  startedAt?: number
  goal?: string
  next?: string
}

export function createMemberRunState({ runId, slug, startedAt = 0, ...plan }: RunStart): MemberRunState {
  const goal = compact(plan.goal, PLAN_MAX)
  const next = compact(plan.next, PLAN_MAX)
  return {
    runId,
    slug,
    startedAt,
    updatedAt: startedAt,
    finishedAt: null,
    goal,
    next: next === goal ? '' : next,
    proof: '',
    steps: [],
    stepCount: 0,
    narration: goal ? `Starting on ${withoutEndMarks(goal)}.` : 'Starting. Choosing what to work on.',
    thinkingBuffer: '',
    errorLines: [],
    errorLine: '',
    errorFix: '',
    stoppedByPerson: false,
    status: 'starting',
    statusLabel: 'Starting',
    summary: '',
    receiptFinishedAt: null,
    failureReason: '',
    waitKey: '',
    seq: 0,
  }
}

/** Changes the state in place. True when the card shows something new. */
export function applyMemberRunProgress(
  state: MemberRunState,
  progress: MemberOperateProgress | null | undefined,
  now: number,
): boolean {
  const change = progress && state.finishedAt === null && changeBy(progress, state)
  if (!change) return false
  Object.assign(state, change, { status: 'working', statusLabel: 'Working', updatedAt: now })
  return true
}

type Change = Partial<MemberRunState> | null

function changeBy(progress: MemberOperateProgress, state: MemberRunState): Change {
  const piece = textOf(progress.append)
  if (progress.kind === 'thinking' && piece) return thinkOn(state, piece)
  const text = trimmedTextOf(progress.text)
  if (!text) return null
  switch (progress.kind) {
    case 'phase':
      return phaseChange(text)
    case 'tool': {
      const step = plainStep(text)
      return step
        ? { steps: [step, ...state.steps].slice(0, MAX_STEPS), stepCount: state.stepCount + 1 }
        : null
    }
    case 'thinking':
      return { thinkingBuffer: '', narration: compact(text, NARRATION_MAX) }
    case 'text':
      return { narration: compact(text, NARRATION_MAX) }
    case 'waiting':
      return { narration: sentence(text, NARRATION_MAX) }
    default:
      return null
  }
}

function thinkOn(state: MemberRunState, piece: string): Change {
  // A piece that shows nothing yet is kept all the same.
  state.thinkingBuffer = (state.thinkingBuffer + piece).slice(-THINKING_KEPT)
  const thought = compact(state.thinkingBuffer, THINKING_KEPT)
  if (!thought) return null
  return { narration: ellipsizeStart(thought, NARRATION_MAX) }
}

function phaseChange(text: string): Change {
  const [, label, rest] = /^(working on|goal|next|done when):\s*(.+)$/is.exec(text) ?? []
  if (!label) return { narration: sentence(text, NARRATION_MAX) }
  const plan = compact(rest, PLAN_MAX)
  if (/^done when$/i.test(label)) return { proof: plan }
  return /^next$/i.test(label)
    ? { next: plan, narration: `Next step: ${withoutEndMarks(plan)}.` }
    : { goal: plan, narration: `Working on ${withoutEndMarks(plan)}.` }
}

const STEP_BY_VERB: Record<string, (rest: string) => string> = {
  run: command => `Running ${compact(command, 100)}`,
  edit: path => `Editing ${compact(fileNameOf(path), 80)}`,
  read: path => `Reading ${compact(fileNameOf(path), 80)}`,
  search: query => `Searching for ${compact(query, 100)}`,
  tool: name => `Using ${compact(name, 100)}`,
  done: () => '',
}

function plainStep(line: string): string {
  const [, verb, rest = ''] = /^(run|edit|read|search|tool|done):\s*(.*)$/is.exec(line) ?? []
  return verb ? STEP_BY_VERB[verb.toLowerCase()]!(rest) : compact(line, 120)
}
