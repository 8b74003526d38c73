/**
 * From what a window asks to the arguments after `nuvro task`. Each function throws the sentence of the first check
 * that fails, before anything has run.
 */
import { type Fields, finiteNumber, recordOf } from '../../base/json/fields'
import { safeTaskCommandId } from '../../base/text/identifiers'
import { taskProofState } from '../taskProof'

const ACTOR = /^[a-z\d][\w.-]{0,63}$/i

export const currentArgs = (asked: Fields) => buildReadTaskArgs('current', asked)

export const queueArgs = (asked: Fields) => buildReadTaskArgs('queue', asked)

function buildReadTaskArgs(verb: 'current' | 'queue', asked: Fields): string[] {
  const scope = recordOf(asked.scope)
  const goalId = asked.goal_id ?? asked.goalId ?? scope.goal_id ?? scope.goalId
  const reviewState = asked.review_state ?? asked.reviewState ?? scope.review_state ?? scope.reviewState
  return [
    verb,
    '--json',
    ...filter('--as', 'owner', asked.owner ?? asked.as ?? asked.actor),
    ...filter('--reviewer', 'reviewer', asked.reviewer ?? asked.reviewActor ?? asked.review_actor),
    ...filter('--goal-id', 'goalId', goalId),
    ...filter('--tag', 'tag', asked.tag ?? scope.tag),
    ...filter('--status', 'status', asked.status ?? scope.status),
    ...filter('--review-state', 'reviewState', reviewState),
    ...limit(asked.limit ?? scope.limit),
    ...flag('--all', asked.all === true || scope.all === true),
  ]
}

export const pageArgs = ({ taskId }: Fields) => command('page', idOf(taskId))

export const showArgs = ({ taskId }: Fields) => command('show', idOf(taskId))

/** As fields and not arguments: a new task has two ways into the store. */
export const checkNewTask = ({ title, tag, note, actor }: Fields) => ({
  title: freeText('title', required('title', title)),
  tag: freeText('tag', tag),
  note: freeText('note', note),
  actor: safeTaskActor(actor),
})

export type CheckedNewTask = ReturnType<typeof checkNewTask>

export const newArgs = ({ title, tag }: CheckedNewTask) => command('new', title, option('tag', tag))

/** The owner may be any name on the team's feed, so it isn't held to the rule for actors. */
export function delegateArgs({ via, tag, note, ...asked }: Fields): string[] {
  const [title, owner] = [required('title', asked.title), required('owner', asked.owner)]
  return command(
    'delegate',
    freeText('title', title),
    ['--to', freeText('owner', owner)],
    ['--via', via === 'tuskel' ? via : 'local'],
    option('tag', tag),
    option('note', note),
  )
}

export const sayArgs = ({ taskId, note, actor }: Fields) =>
  command('say', idOf(taskId), freeText('note', required('note', note)), signed(actor))

export const claimArgs = ({ taskId, owner }: Fields) => command('claim', idOf(taskId), signed(owner, 'nuvro'))

export function backlogArgs({ taskId, reason, note, actor }: Fields): string[] {
  const [id, why] = [idOf(taskId), option('reason', reason || note)]
  return command('backlog', id, signed(actor), why)
}

export function stopArgs(asked: Fields) {
  const done = command('done', idOf(asked.taskId), '--failed', signed(asked.actor))
  return { say: trimmed(asked.note) ? sayArgs(asked) : null, done }
}

export const finishArgs = (asked: Fields) =>
  command('finish', idOf(asked.taskId), evidence(asked), signed(asked.actor))

export const reviewArgs = (asked: Fields) =>
  command(
    'review',
    idOf(asked.taskId),
    ['--reward', freeText('reward', asked.reward ?? 1)],
    evidence(asked),
    flag('--create-next', asked.createNext === true),
    signed(asked.actor),
  )

export const reviseArgs = ({ taskId, note, actor }: Fields) =>
  command('revise', idOf(taskId), option('note', required('revision note', note)), signed(actor))

export const reviewChatArgs = ({ taskId, actor, dryRun }: Fields) =>
  command('review-chat', idOf(taskId), signed(actor, 'codex-review'), flag('--dry-run', dryRun === true))

export const continueWorkArgs = ({ taskId, actor }: Fields) =>
  command('continue-work', idOf(taskId), signed(actor, 'codex'))

/** Signed with the person's login name, if the tool accepts it. */
export const autoAcceptArgs = (asked: Fields, loginName = '') =>
  command(
    'auto-accept-certified',
    '--confirm-human-accept',
    signed(asked.actor, ACTOR.test(loginName) ? loginName : 'human'),
    flag('--all', asked.acceptAll !== false),
    limit(asked.limit),
  )

const command = (...pieces: (string | string[])[]): string[] => [...pieces.flat(), '--json']

function idOf(taskId: unknown): string {
  const checked = safeTaskCommandId(taskId)
  if (!checked.ok) throw new Error(checked.error)
  return checked.id
}

const signed = (actor: unknown, otherwise?: string) => ['--as', safeTaskActor(actor, otherwise)]

function safeTaskActor(value: unknown, otherwise = 'human'): string {
  const actor = trimmed(value) || otherwise
  if (!ACTOR.test(actor)) throw new Error('invalid actor')
  return actor
}

function evidence({ proof, lesson, next }: Fields): string[] {
  const { ok, reason } = taskProofState(proof)
  if (!ok) throw new Error(`meaningful proof required: ${reason}`)
  return [...option('proof', proof), ...option('lesson', lesson), ...option('next', next)]
}

/** `true` switches a filter on, but names nothing to filter by. */
const filter = (name: string, label: string, value: unknown) =>
  value === true ? [] : option(label, value, name)

function option(label: string, value: unknown, name = `--${label}`): string[] {
  const text = freeText(label, value)
  return text ? [name, text] : []
}

const flag = (name: string, isSet: boolean) => (isSet ? [name] : [])

function limit(value: unknown): string[] {
  const count = finiteNumber(value) ?? 0
  return count > 0 ? ['--limit', String(Math.floor(count))] : []
}

/** The tool takes whatever begins with two dashes for an option, and the next argument for its value. */
function freeText(label: string, value: unknown): string {
  const text = trimmed(value)
  if (text.startsWith('--')) throw new Error(`${label} cannot start with --`)
  return text
}

function required(label: string, value: unknown): string {
  const text = trimmed(value)
  if (!text) throw new Error(`${label} required`)
  return text
}

const trimmed = (value: unknown): string => String(value ?? '').trim()
