/** Each teammate with what its desk and its runs say of it at this moment. */
import { oneLine, withoutMarkdown } from '../../../lib/base/text/plainText'
import { findMemberDeskThread } from '../../../lib/members/memberConversation'
import { isInFlight } from '../../../lib/members/workCard/labels'
import type { MemberWorkCard, Message, ProjectTeamMember, ThreadSummary } from '../../../types'
import { DEFAULT_MEMBER, HOME_PLAYER } from '../../chat/desks/deskThreads'
import type { ChatState } from '../../chat/model'
import { deskKeyFor } from '../../chat/model/deskKey'
import { stripStoppedAndMarker } from '../../chat/model/drafts/interruptedText'
import { appStageLine } from '../../pains/runMessage'
import { HOME_PLAYER_NAME } from '../homePlayer/homeSetup'
import { millisecondsOf } from '../millisecondsOf'

export interface RosterRow extends ProjectTeamMember {
  deskId: string
  preview: string
  updatedAt?: number
  currentRequest?: string
  currentActivity?: string
  /** At work now. */
  present: boolean
  /** By itself, and not in its chat. */
  hasRun: boolean
  workingSince?: number
  /** What its desk's last turn left to the person. */
  turn?: ThreadSummary['lastTurn']
  activity: string
}

export interface RosterFacts
  extends Pick<ChatState, 'threadsByProject' | 'messagesByThread' | 'runningThreads' | 'runStarts'> {
  projectId: string
  team: readonly ProjectTeamMember[]
  archivedSlugs: readonly string[]
  isHomeHidden: boolean
  /** The teammate on this Mac is on every team, though no project has a folder for him. */
  hasHomePlayer?: boolean
  /** What the window knows of a member's runs. */
  runOf: (slug: string) => {
    isOperating: boolean
    isAwake: boolean
    startedAt?: number
    card?: MemberWorkCard
  }
}

/** The product's own assistant first, then by name: a row never moves from under the pointer. */
export function teamChatRosterRows(facts: RosterFacts): RosterRow[] {
  const { team, archivedSlugs, isHomeHidden } = facts
  const isFirst = ({ slug }: ProjectTeamMember) => Number(slug === DEFAULT_MEMBER)
  // Most chats belong to nobody, and every row looks for its desk.
  const owned = facts.threadsByProject[facts.projectId]?.filter(
    ({ id, nuvroContext }) => nuvroContext || id.startsWith('desk_'),
  )
  const builtIn = facts.hasHomePlayer ? [FRONT_DOOR, HOME_MEMBER] : [FRONT_DOOR]
  return [...builtIn.filter(({ slug }) => !team.some(member => member.slug === slug)), ...team]
    .filter(({ slug }) => !archivedSlugs.includes(slug) && !(isHomeHidden && slug === HOME_PLAYER))
    .sort((one, other) => isFirst(other) - isFirst(one) || byName.compare(one.name, other.name))
    .map(member => rosterRow(member, owned ?? [], facts))
}

const byName = new Intl.Collator(undefined, { numeric: true })

function rosterRow(
  member: ProjectTeamMember,
  threads: readonly ThreadSummary[],
  facts: RosterFacts,
): RosterRow {
  const { slug, alwaysOn, loopStatus } = member
  const deskKey = deskKeyFor(facts.projectId, slug)
  const desk = findMemberDeskThread(threads, slug, deskKey)
  const deskId = desk?.id ?? deskKey
  const messages = facts.messagesByThread[deskId] ?? []
  const newest = messages.findLast(isSaid)
  const pending = messages.findLast(isPending)
  const isRunning = facts.runningThreads.has(deskId)
  const loop = loopStatus?.state === 'working' ? loopStatus : undefined
  const run = facts.runOf(slug)
  const isOperating = run.isOperating && !run.isAwake && (!alwaysOn.on || alwaysOn.running)
  // Another window may have started it: then only the desk tells of it here.
  const isCarded = pending?.meta?.memberRun?.runId !== undefined
  const present = isRunning || isOperating || isCarded || loop !== undefined
  const starts = [
    isRunning ? facts.runStarts[deskId] : undefined,
    alwaysOn.running ? alwaysOn.workingSince : undefined,
    run.startedAt,
    pending?.waitStartedAt,
    pending?.createdAt,
    loop?.lastWakeAt,
    loop?.lastWorkUpdate?.at,
  ]
  const card = [run.card, pending?.meta?.memberWorkCard].find(isInFlight)
  const doings = [
    pending?.text,
    card?.tools[0],
    pending?.statusLabel,
    loop?.now,
    loop?.goal,
    loop && member.currentGoal,
  ]
  return {
    ...member,
    deskId,
    preview: newest ? previewOf(newest) : '',
    // Looking at an empty desk has made it, which is no news.
    updatedAt: newest || desk?.messageCount ? desk?.updatedAt : undefined,
    currentRequest: isRunning
      ? messages.findLast(said => said.role === 'user' && isSaid(said))?.text
      : undefined,
    currentActivity: isRunning && newest === pending ? newest?.text : undefined,
    present,
    hasRun: run.isOperating || run.isAwake || isCarded,
    workingSince: present ? starts.map(millisecondsOf).find(Boolean) : undefined,
    turn: newest?.meta?.memberRun?.status === 'waiting' ? 'needs_you' : desk?.lastTurn,
    activity: present ? (doings.map(plainLine).find(Boolean) ?? 'Working') : '',
  }
}

const isPending = ({ pending, meta }: Message): boolean =>
  pending === true || (meta?.kind === 'member_stream' && meta.final !== true)

/** A room's bookkeeping is nothing that anybody said. */
const isSaid = ({ text, meta }: Message): boolean =>
  Boolean(text?.trim()) && meta?.kind !== 'member_room_compacted' && meta?.kind !== 'member_next_run'

function previewOf({ role, text = '', meta }: Message): string {
  const run = meta?.nativeProblemRun
  // The text of a merged app run tells of a check that is over by now.
  if (run?.kind === 'app') return appStageLine(run, true)
  if (role !== 'assistant') return text
  return stripStoppedAndMarker(text) ? plainLine(text) : 'Stopped before it finished'
}

/** The beginning of a reply without its markdown, and without the line that says how it was cut off. */
export const plainLine = (text: string | null | undefined): string =>
  oneLine(withoutMarkdown(stripStoppedAndMarker((text ?? '').slice(0, 600))), 140)

/** Every project has it, with or without a folder of its own. */
const FRONT_DOOR: ProjectTeamMember = {
  slug: DEFAULT_MEMBER,
  name: 'Nuvro',
  role: 'Ask for anything',
  description: '',
  engine: '',
  currentGoal: '',
  mission: '',
  missionKnown: true,
  source: 'local',
  loopStatus: null,
  alwaysOn: { on: false, running: false } as ProjectTeamMember['alwaysOn'],
}

const HOME_MEMBER = { ...FRONT_DOOR, slug: HOME_PLAYER, name: HOME_PLAYER_NAME, role: 'Private, on this Mac' }
