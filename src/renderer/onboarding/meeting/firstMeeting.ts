/**
 * A person's first conversation: their name, their world, the one thing they want off their plate, and then a real first
 * pass on it. Each answer moves a small state on and gives Nuvro's next lines.
 */
import { numberOf, recordOf, textOf } from '../../../lib/base/json/fields'
import { isRecord, jsonOf } from '../../../lib/base/json/json'
import { capitalizeLabel } from '../../../lib/base/text/capitalizeLabel'
import type { CliReadiness, EngineReadiness, EngineStatus, ServerTurnOption } from '../../../types'
import { isSignedOut } from '../../engines'
import { ENGINE_TOOLS, LOCAL_TOOLS, type LocalToolId } from '../../productCli/localTools'
import { isNamed, NO_NAME, type PageStorage } from '../onboardingProfile'
import { WORLD_PERSONAS, worldPersona } from './worldPersona'

const KEY = 'tarquen:first-meeting:v1'
const STEPS = ['name', 'world', 'goal', 'helpers', 'first-turn', 'done'] as const
const MOST_WORDS_OF_A_NAME = 4

export interface FirstMeeting {
  step: (typeof STEPS)[number]
  /** Empty for a person who went straight to work. */
  name: string
  world: string
  goal: string
  startedAt: number
  updatedAt: number
  opened: boolean
  lookedAround?: true
  helperChecks?: Partial<Record<LocalToolId, HelperStatus>>
}

type HelperStatus = EngineStatus | 'signed-out'

export interface Beat {
  text: string
  options?: ServerTurnOption[]
  statusLabel?: string
}

export interface MeetingStep {
  state: FirstMeeting
  beats: Beat[]
  action?: 'first-turn'
  firstTurnText?: string
}

export interface MeetingServices {
  copyText?(text: string): Promise<boolean>
  refreshLocalCli?(options: { quick: true }): Promise<{ cli?: CliReadiness }>
}

export const NAME_BEAT: Beat = { text: 'What should I call you?', statusLabel: 'Step 1 of 3' }

export const newFirstMeeting = (): FirstMeeting => meetingOf({ opened: true })

export function readFirstMeeting(storage?: PageStorage): FirstMeeting | undefined {
  const stored = recordOf(jsonOf(storage?.read(KEY) ?? ''))
  return typeof stored.step === 'string' ? meetingOf(stored) : undefined
}

export const writeFirstMeeting = (storage: PageStorage, state: FirstMeeting): void =>
  storage.write(KEY, JSON.stringify(state))

/** With `readiness`, the engines of this computer are offered before the first turn. */
export async function firstMeetingStep(
  before: FirstMeeting,
  typed: string,
  readiness?: CliReadiness,
  services: MeetingServices = {},
): Promise<MeetingStep> {
  const answer = typed.trim()
  const state = { ...before, updatedAt: Date.now() }
  switch (state.step) {
    case 'name': {
      if (answer.split(/\s+/).length > MOST_WORDS_OF_A_NAME)
        return firstTurn({ ...state, name: '', goal: answer }, 'Straight to it. I like that.')
      const name = nameIn(answer)
      const text = `Good to meet you${isNamed(name) ? `, ${name}` : ''}. What's your world?`
      const options = WORLD_PERSONAS.map(({ id, label }) => chip(`world_${id}`, label))
      return {
        state: { ...state, name, step: 'world' },
        beats: [{ text, options, statusLabel: 'Step 2 of 3' }],
      }
    }
    case 'world': {
      const { acknowledgement, goals } = worldPersona(answer)
      const text = `${acknowledgement} What's one thing you would love off your plate this week?`
      const options = goals.map((goal, index) => chip(`goal_${index}`, goal))
      return {
        state: { ...state, world: answer, step: 'goal' },
        beats: [{ text, options, statusLabel: 'Step 3 of 3' }],
      }
    }
    case 'goal':
      return readiness
        ? listHelpers({ ...state, goal: answer, step: 'helpers' }, readiness)
        : firstTurn({ ...state, goal: answer })
    case 'helpers':
      return helperStep(state, answer, readiness, services)
    default:
      return { state, beats: [] }
  }
}

/** What the engine is told before the first real turn. */
export function firstMeetingBlock({ step, name, world, goal }: FirstMeeting): string {
  if (step !== 'first-turn') return ''
  return [
    '## First meeting',
    `You are meeting ${isNamed(name) ? name : 'this person'} for the first time. This is their first real turn in Nuvro Desktop.`,
    world && `Their world, in their words: ${world}.`,
    `The one thing they want off their plate this week: ${goal}.`,
    'Do a real first pass on it now, not a plan to plan: give the first two concrete steps, with one of them already drafted or done. Use plain words, under 120 words.',
    'Use their name once. Do not explain what Nuvro is. Do not ask them to repeat anything they already told you.',
  ]
    .filter(Boolean)
    .join('\n')
}

interface HelperRow {
  id: LocalToolId
  title: string
  command: string
  status: HelperStatus
}

export function helperOptions(rows: readonly HelperRow[]): ServerTurnOption[] {
  const chips = rows.flatMap(row => {
    if (row.status === 'ok') return []
    return row.status === 'signed-out' ? [checkChip(row)] : [checkChip(row), copyChip(row)]
  })
  return [...chips, chip('helper_skip', chips.length > 0 ? 'Skip' : 'Continue')]
}

async function helperStep(
  state: FirstMeeting,
  answer: string,
  readiness: CliReadiness | undefined,
  services: MeetingServices,
): Promise<MeetingStep> {
  const rows = helperRows(state, readiness)
  const askedFor = (chipOf: typeof checkChip) =>
    rows.find(row => chipOf(row).message.toLowerCase() === answer.toLowerCase())
  const [toCopy, toCheck] = [askedFor(copyChip), askedFor(checkChip)]
  if (toCopy) {
    const isCopied = await services.copyText?.(toCopy.command).catch(() => false)
    return { state, beats: [{ text: isCopied ? 'Copied.' : toCopy.command, options: helperOptions(rows) }] }
  }
  if (!toCheck) return firstTurn(state)
  const found = await services.refreshLocalCli?.({ quick: true }).catch(() => undefined)
  return listHelpers(
    { ...state, helperChecks: { ...state.helperChecks, [toCheck.id]: statusOf(found?.cli?.[toCheck.id]) } },
    readiness,
  )
}

const STATUS_WORDS: Record<HelperStatus, string> = {
  ok: 'ready',
  'signed-out': 'not signed in',
  missing: 'not installed',
  unknown: 'not found so far',
}

function listHelpers(state: FirstMeeting, readiness: CliReadiness | undefined): MeetingStep {
  const rows = helperRows(state, readiness)
  const list = rows.map(({ title, status }) => `- **${title}**: ${STATUS_WORDS[status]}`).join('\n')
  const text = `I can also work through the coding tools on this computer. They are optional.\n\n${list}`
  return { state, beats: [{ text, options: helperOptions(rows) }] }
}

const helperRows = ({ helperChecks }: FirstMeeting, readiness: CliReadiness | undefined): HelperRow[] =>
  ENGINE_TOOLS.map(id => ({
    id,
    ...LOCAL_TOOLS[id],
    status: helperChecks?.[id] ?? statusOf(readiness?.[id]),
  }))

function statusOf(entry: Partial<EngineReadiness> | undefined): HelperStatus {
  if (isSignedOut(entry)) return 'signed-out'
  return entry?.status === 'ok' || entry?.status === 'missing' ? entry.status : entry?.ok ? 'ok' : 'unknown'
}

const firstTurn = (state: FirstMeeting, text = 'Let me take a first pass at that.'): MeetingStep => ({
  state: { ...state, step: 'first-turn' },
  beats: [{ text }],
  action: 'first-turn',
  firstTurnText: state.goal,
})

const chip = (id: string, label: string): ServerTurnOption => ({ id, label, message: label })
const checkChip = ({ id, title }: HelperRow) => chip(`helper_check_${id}`, `Check ${title}`)
const copyChip = ({ id, title }: HelperRow) => chip(`helper_copy_${id}`, `Copy ${title} install command`)

const BEFORE_A_NAME =
  /^(?:(?:hi|hello|hey)\b(?:\s+(?:there|nuvro)\b)?\P{L}*)?(?:(?:i['’]?m|i am|it['’]?s|this is|my name(?: is|['’]s)|call me)\s+)?/iu

function nameIn(answer: string): string {
  const [word] = /^\p{L}[\p{L}\p{M}'’-]*/u.exec(answer.replace(BEFORE_A_NAME, '')) ?? []
  return word && !/^(?:skip|no|nope|nobody|why|what|who)$/i.test(word) ? capitalizeLabel(word) : NO_NAME
}

const meetingOf = (stored: Record<string, unknown>): FirstMeeting => ({
  step: STEPS.find(step => step === stored.step) ?? 'name',
  name: textOf(stored.name),
  world: textOf(stored.world),
  goal: textOf(stored.goal),
  startedAt: numberOf(stored.startedAt) || Date.now(),
  updatedAt: numberOf(stored.updatedAt) || Date.now(),
  opened: !!stored.opened,
  ...(stored.lookedAround === true && { lookedAround: true }),
  ...(isRecord(stored.helperChecks) && { helperChecks: stored.helperChecks }),
})
