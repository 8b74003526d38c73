/** What is being worked on and what has just ended: a row for each teammate, handed-off task and background chat. */
import { oneLine } from '../../../lib/base/text/plainText'
import { listedMemberName } from '../../../lib/members/deskKey'
import type { Message } from '../../../types'
import type { ChatActivityRow } from '../../chat/activity/chatActivity'
import { startsTask } from '../../chat/thread/stoppedTasks'
import { millisecondsOf } from '../millisecondsOf'
import { plainLine, type RosterRow } from '../roster/rosterRows'

/** In the order in which a room lists them. */
const STATES = ['needs_you', 'blocked', 'running', 'finished', 'stopped'] as const

export interface WorkRow {
  key: string
  who: string
  what: string
  state: (typeof STATES)[number]
  result: string
  slug?: string
  threadId?: string
  taskId?: string
  /** Of the last news. */
  at?: number
  startedAt?: number
  /** Once opened, a row stays hidden under this key. Every later update has a new one. */
  seenKey?: string
  memberDetails?: { goal: string; request: string; activity: string }
}

export type FeedEntry = Pick<
  ChatActivityRow,
  'threadId' | 'status' | 'nuvroContext' | 'threadTitle' | 'startedAt' | 'detail'
> & { completedAt?: number }

interface WorkFacts {
  members: readonly RosterRow[]
  feed: readonly FeedEntry[]
  running: ReadonlySet<string>
  /** Chats whose work began since this window loaded. */
  startedThisSession: ReadonlySet<string>
}

type Seen = { seen: ReadonlySet<unknown> }

const FEED_STATES: Record<string, WorkRow['state'] | undefined> = {
  running: 'running',
  queued: 'running',
  needs: 'needs_you',
  done: 'finished',
  stopped: 'stopped',
  failed: 'stopped',
}

export function roomWorkRows(
  facts: WorkFacts &
    Seen & {
      messages: readonly Message[]
      selectedSlug: string
      selectedReplying: boolean
      roomThreadId: string
    },
): WorkRow[] {
  const { members, selectedSlug, selectedReplying } = facts
  const tasks = taskWorkRows(facts.messages, facts)
  const ofMembers = members
    .filter(member => !(member.slug === selectedSlug && selectedReplying && !isLooping(member)))
    .flatMap(member => memberWorkRow(member, selectedSlug) ?? [])
  const ofFeed: WorkRow[] = []
  for (const entry of facts.feed) {
    const { threadId, status, threadTitle, nuvroContext, startedAt } = entry
    const state = FEED_STATES[status]
    if (state !== 'running' && state !== 'needs_you') continue
    if (threadId === facts.roomThreadId || tasks.some(task => task.threadId === threadId)) continue
    const own = ofMembers.find(
      row => row.slug === nuvroContext?.teamMember && !row.threadId && row.state === state,
    )
    if (own)
      Object.assign(own, {
        threadId,
        what: asWhat(threadTitle) || own.what,
        startedAt: own.startedAt ?? startedAt,
      })
    else ofFeed.push(feedRow(entry, state, members))
  }
  return [...ofMembers, ...tasks, ...ofFeed]
    .filter(({ seenKey }) => !seenKey || !facts.seen.has(seenKey))
    .sort((one, other) => STATES.indexOf(one.state) - STATES.indexOf(other.state))
}

export function allWorkRows(
  facts: WorkFacts & Seen & { rooms: readonly { messages: readonly Message[] }[] },
): WorkRow[] {
  const { members } = facts
  const tasks = facts.rooms
    .flatMap(({ messages }) => taskWorkRows(messages, facts))
    .filter((row, index, all) => all.findIndex(({ key }) => key === row.key) === index)
  const ofMembers = members.flatMap(member => memberWorkRow(member, member.slug) ?? [])
  const isAtWork = (slug?: string) => ofMembers.some(row => row.slug === slug && row.state === 'running')
  const ofFeed = facts.feed.flatMap(entry => {
    const state = FEED_STATES[entry.status]
    if (!state || tasks.some(({ threadId }) => threadId === entry.threadId)) return []
    return state === 'running' && isAtWork(entry.nuvroContext?.teamMember)
      ? []
      : feedRow(entry, state, members)
  })
  const rows = [...tasks, ...ofMembers, ...ofFeed]
    .filter(({ seenKey }) => !seenKey || !facts.seen.has(seenKey))
    .sort((one, other) => (other.at ?? 0) - (one.at ?? 0))
  return rows.map(row => {
    const alike = rows.filter(({ who, state }) => who === row.who && state === 'running')
    const number = alike.indexOf(row) + 1
    return number > 0 && alike.length > 1 ? { ...row, who: `${row.who} ${number}` } : row
  })
}

/** Only the selected member tells of work that has ended or is held up. */
export function memberWorkRow(member: RosterRow, selectedSlug: string): WorkRow | undefined {
  const { slug, name, present, alwaysOn, loopStatus: loop } = member
  const update = loop?.lastWorkUpdate
  const wokeAt = millisecondsOf(loop?.lastWakeAt)
  const at = millisecondsOf(update?.at) ?? wokeAt
  // What an idle loop once wanted says nothing of the reply that is being written now.
  const counted = isLooping(member) || !present ? loop : undefined
  const goal = counted?.goal?.trim() ?? ''
  const request = member.currentRequest?.trim() ?? ''
  const activity =
    plainLine(member.currentActivity) ||
    plainLine(counted?.now) ||
    (request ? '' : plainLine(member.activity))
  const verified = update?.verified ? asResult(update.text) : ''
  const row = {
    key: `member:${slug}`,
    who: name,
    what: asWhat(activity || request || goal),
    result: verified,
    slug,
    at,
    startedAt: member.workingSince ?? ((alwaysOn.running && alwaysOn.workingSince) || wokeAt || at),
    memberDetails: { goal, request, activity },
  }
  if (present || isLooping(member)) return { ...row, state: 'running' }
  if (slug !== selectedSlug) return undefined
  if (loop?.state === 'needs_you' || loop?.state === 'blocked')
    return { ...row, state: loop.state, result: asResult(loop.blocker) || verified }
  if (loop?.state !== 'done' || !verified) return undefined
  return { ...row, state: 'finished', seenKey: `member:${slug}:${update?.at ?? 0}` }
}

export function taskWorkRows(messages: readonly Message[], facts: WorkFacts): WorkRow[] {
  return [...handoffsOf(messages)].flatMap(([threadId, handoff]) => {
    const { start, ask, update } = handoff
    const entry = facts.feed.find(known => known.threadId === threadId)
    const standing = taskStanding(threadId, handoff, entry, facts)
    const slug = update?.meta?.taskOwner || start.meta?.taskOwner
    if (!standing) return []
    return {
      key: `task:${threadId}`,
      who: slug ? listedMemberName(facts.members, slug) : 'Teammate',
      what: asWhat(start.meta?.taskTitle || ask || start.meta?.taskRef || 'Handed-off work'),
      slug,
      threadId,
      taskId: start.meta?.taskId,
      at: millisecondsOf((update ?? start).createdAt),
      startedAt: entry?.startedAt ?? millisecondsOf(start.createdAt),
      ...standing,
    }
  })
}

interface Handoff {
  start: Message
  /** What the person had said last. */
  ask: string
  update?: Message
}

function handoffsOf(messages: readonly Message[]): Map<string, Handoff> {
  const handoffs = new Map<string, Handoff>()
  let ask = ''
  for (const message of messages) {
    if (message.role === 'user') ask = message.text ?? ''
    const threadId = message.origin === 'task' && message.meta?.threadId
    if (!threadId) continue
    const known = handoffs.get(threadId)
    if (startsTask(message)) handoffs.set(threadId, { start: message, ask })
    else if (known && message.meta?.kind === 'task_update') known.update = message
  }
  return handoffs
}

function taskStanding(
  threadId: string,
  { update }: Handoff,
  entry: FeedEntry | undefined,
  { running, startedThisSession }: WorkFacts,
): Pick<WorkRow, 'state' | 'result' | 'seenKey'> | undefined {
  const goesOn = { state: 'running', result: '' } as const
  const ended = (state: WorkRow['state'], news: string | number, result?: string) => ({
    state,
    result: asResult(result),
    seenKey: `task:${threadId}:${news}`,
  })
  const state = entry && FEED_STATES[entry.status]
  if (state === 'running') return goesOn
  if (state)
    return ended(state, update?.id ?? entry.completedAt ?? entry.status, update?.text || entry.detail)
  if (running.has(threadId)) return goesOn
  if (!update) return startedThisSession.has(threadId) ? goesOn : ended('stopped', 'stopped')

  const { supervisorDecision: decision, taskStatus = '' } = update.meta ?? {}
  if (decision === 'ask') return ended('needs_you', update.id, update.text)
  if (decision === 'stop' || /^(?:failed|error|blocked)$/i.test(taskStatus))
    return ended('stopped', update.id, update.text)
  return decision === 'wait' ? undefined : ended('finished', update.id, update.text)
}

function feedRow(entry: FeedEntry, state: WorkRow['state'], members: readonly RosterRow[]): WorkRow {
  const { threadId, status, startedAt, completedAt } = entry
  const slug = entry.nuvroContext?.teamMember
  const hasEnded = state === 'finished' || state === 'stopped'
  return {
    key: `feed:${threadId}`,
    who: slug ? listedMemberName(members, slug) : 'Nuvro',
    what: asWhat(entry.threadTitle),
    state,
    result: state === 'running' ? '' : asResult(entry.detail),
    slug,
    threadId,
    startedAt,
    at: completedAt ?? startedAt,
    ...(hasEnded && { seenKey: `feed:${threadId}:${completedAt ?? status}` }),
  }
}

const isLooping = ({ loopStatus }: RosterRow): boolean =>
  loopStatus?.state === 'working' || loopStatus?.running === true

const asWhat = (text: string): string => oneLine(text, 90)
const asResult = (text: string | null | undefined): string => oneLine(text ?? '', 140)
