/** The rows of the helper agents that an engine starts while it answers. News of them come in pieces and out of order. */
import type { ChatHelper, ChatHelperStatus, ChatHelperUpdate } from '../../../types'

export const activeHelper = (status: ChatHelperStatus): boolean =>
  status === 'working' || status === 'starting'

/** Without a change it is the very same list. */
export const updateChatHelpers = (
  helpers: ChatHelper[],
  updates: readonly ChatHelperUpdate[],
): ChatHelper[] => updates.reduce(withUpdate, helpers)

function withUpdate(helpers: ChatHelper[], update: ChatHelperUpdate): ChatHelper[] {
  const index = helpers.findIndex(({ id }) => id === update.id)
  const before = helpers[index]
  const next = withNews(before, update)
  if (!next || (before && isSame(before, next))) return helpers
  return before ? helpers.with(index, next) : [...helpers, next]
}

/** The turn is over: nobody will hear how its working helpers end. */
export const endHelperObservation = (helpers: ChatHelper[]): ChatHelper[] =>
  helpers.some(({ status }) => activeHelper(status))
    ? helpers.map(helper => (activeHelper(helper.status) ? { ...helper, status: 'unknown' } : helper))
    : helpers

function withNews(before: ChatHelper | undefined, update: ChatHelperUpdate): ChatHelper | undefined {
  const reported = update.status ?? before?.status
  if (!reported) return undefined
  const isRestart = Boolean(update.restarted && before && !activeHelper(before.status))
  const status = isRestart ? reported : nextStatus(before?.status, reported)
  // A restart begins a new run of the same helper: only its model and its task stay.
  const run = isRestart ? undefined : before

  const startedAt = run?.startedAt ?? (isRestart || activeHelper(reported) ? update.at : undefined)
  const endedAt = activeHelper(status) || status === 'unknown' ? undefined : (before?.endedAt ?? update.at)
  const finalWord = update.finalResponse ? update.response : ''
  const response = finalWord || run?.response || update.response
  const enginesUsed = update.enginesUsed ?? run?.enginesUsed
  return {
    id: update.id,
    status,
    model: before?.model || update.model || '',
    task: before?.task || update.task || '',
    ...(startedAt !== undefined && { startedAt }),
    ...(endedAt !== undefined && { endedAt }),
    ...((update.finalResponse || run?.finalResponse) && { finalResponse: true }),
    ...(response && { response }),
    ...(enginesUsed?.length && { enginesUsed }),
    ...contactsOf(run, update),
  }
}

/** A finished or failed run stays so, whatever news come late. */
function nextStatus(before: ChatHelperStatus | undefined, reported: ChatHelperStatus): ChatHelperStatus {
  if (before === 'finished' || before === 'failed') return before
  return before === 'working' && reported === 'starting' ? before : reported
}

function contactsOf(
  run: ChatHelper | undefined,
  { id, at, contacts = [] }: ChatHelperUpdate,
): Pick<ChatHelper, 'contacts' | 'contactTimes'> {
  const known = run?.contacts ?? []
  const added = [...new Set(contacts)].filter(contact => contact !== id && !known.includes(contact))
  if (added.length === 0)
    return run?.contacts ? { contacts: run.contacts, contactTimes: run.contactTimes } : {}
  return {
    contacts: [...known, ...added],
    contactTimes: [...known.map((_, index) => run?.contactTimes?.[index] ?? null), ...added.map(() => at)],
  }
}

const FIELDS = [
  'status',
  'model',
  'task',
  'startedAt',
  'endedAt',
  'response',
  'finalResponse',
  'contacts',
  'enginesUsed',
] as const

/** An unchanged list is the same object, so `===` does. */
const isSame = (before: ChatHelper, next: ChatHelper): boolean =>
  FIELDS.every(field => before[field] === next[field])
