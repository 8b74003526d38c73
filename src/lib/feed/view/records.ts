/** What the feed's screen works on. Nothing reaches it as it arrived: `read/` makes these, and drops what doesn't fit. */
import type { AppChartPoint, FeedChoice, FeedFilter, FeedOffers } from '../../../types'

export const CARD_KINDS = ['proposal', 'question', 'post', 'update', 'result'] as const
export const CARD_STATES = ['pending', 'working', 'done', 'failed'] as const
export const REPLY_KINDS = ['outcome', 'answer', 'idea', 'question', 'concern', 'correction'] as const
export const WORK_STATUSES = [
  'starting',
  'waiting',
  'working',
  'review',
  'done',
  'needs_you',
  'failed',
] as const
export const DISCUSSION_STATUSES = ['choosing', 'asking', 'done', 'failed', 'stopped'] as const
export const PICK_STATUSES = ['asking', 'waiting', 'answered', 'failed', 'stopped'] as const
export const REACTIONS: readonly string[] = ['👍', '❤️', '😂', '🔥', '👀']

/** In characters. The service cuts longer texts without a word, so the fields stop at the same lengths. */
export const SHORT_TEXT_MAX = 280
export const LONG_TEXT_MAX = 1000
export const MESSAGE_MAX = 2000
export const THEME_MAX = 140

export interface FeedAuthor {
  id: string
  name: string
  type: 'user' | 'agent'
}

export interface FeedCard {
  id: string
  kind: (typeof CARD_KINDS)[number]
  source: { type: string; id: string }
  author: FeedAuthor
  title: string
  body: string
  createdAt: string
  state: (typeof CARD_STATES)[number]
  needsDecision: boolean
  decision: { choice: FeedChoice; at: string } | null
  proof: { summary: string | null; checks: FeedCheck[] } | null
  attempt: number
  /** The steps that led here, in words. */
  trail: string[]
  /** The card whose work this one reports. */
  resultOf: string | null
  guardedLane: string | null
  why: string | null
  story: string[]
  detail: string | null
  visual: FeedVisual | null
  backers: { id: string; name: string }[]
  backerCount: number
  messageCount: number
  lastMessageAt: string | null
  revisedAt: string | null
  canDecide: boolean
  cannotDecideReason: string | null
  /** Approved, until a member is free. */
  waiting: boolean
  run: FeedCardRun | null
  passCount: number
  seen: boolean
  dismissed: boolean
  replyPending: boolean
  progress: string | null
  lastFailure: string | null
  sparkedBy: string | null
  poweredBy: string | null
  /** It takes reactions and comments. */
  social: boolean
  reactions: FeedReaction[]
  /** The newest of `replyCount`. */
  replies: FeedReply[]
  replyCount: number
  discussion: FeedDiscussion | null
  outcome: FeedOutcome | null
  work: FeedWork[]
}

export interface FeedCardRun {
  status: 'running' | 'queued'
  /** 1 is next. */
  position: number | null
  queuedAt: string | null
  startedAt: string | null
  limitMinutes: number | null
}

export interface FeedCheck {
  /** Its name, or its command. */
  name: string
  passed: boolean
  passedCase?: string | null
  passedTests?: number | null
}

export interface FeedTaskCheck {
  command: string
  passed: boolean
  at: string
  tail: string
}

export type FeedVisual =
  | { kind: 'metric'; label: string; value: string; change: string | null }
  | {
      kind: 'chart'
      chart: 'bar' | 'line'
      data: AppChartPoint[]
      title: string
      unit: string | null
      caption: string | null
    }
  | { kind: 'before_after'; before: string; after: string; caption: string | null }
  | { kind: 'steps'; steps: string[]; caption: string | null }
  | { kind: 'drawing'; svg: string; alt: string }
  | { kind: 'image'; src: string; alt: string }
  | { kind: 'code'; code: string; language: string | null; caption: string | null }

/** A comment. */
export interface FeedReply {
  id: string
  author: FeedAuthor
  text: string
  at: string
  kind: (typeof REPLY_KINDS)[number] | null
  source: string | null
  poweredBy: string | null
}

export interface FeedReaction {
  emoji: string
  count: number
  names: string[]
  mine: boolean
}

/** What a discussion came to. */
export interface FeedOutcome {
  replyId: string | null
  by: string
  answer: string
  next: string
  owner: Pick<FeedAuthor, 'name' | 'type'>
  after: string | null
  needsYou: { question: string; choices: string[] } | null
  decided: string | null
}

export interface FeedDiscussion {
  status: (typeof DISCUSSION_STATUSES)[number]
  round: number
  roundsMax: number
  picks: FeedDiscussionPick[]
  message: string | null
  /** The person's newest words wait for the next round. */
  queued: boolean
  canRetry: boolean
  updatedAt: string | null
}

export interface FeedDiscussionPick {
  member: string
  angle: string | null
  status: (typeof PICK_STATUSES)[number]
  error: string | null
}

/** A comment that was handed to a member as work. */
export interface FeedWork {
  id: string
  replyId: string
  member: string
  status: (typeof WORK_STATUSES)[number]
  message: string | null
  progress: string | null
  cardId: string | null
  resultCardId: string | null
  canRetry: boolean
  nextOwner: string | null
  nextOwnerName: string | null
  nextAction: string | null
  receiptState: string | null
  acceptedAt: string | null
  contextText: string | null
  routedVia: string | null
}

/** A turn in the talk with a card's author. */
export interface FeedMessage {
  id: string
  from: FeedAuthor
  text: string
  at: string
  choices: FeedTalkChoice[]
}

export interface FeedTalkChoice {
  id: string
  label: string
}

export interface FeedNote {
  id: string
  line: string
}

export interface FeedTheme {
  text: string
  canEdit: boolean
}

export type FeedCounts = Partial<Record<FeedFilter, number>>

export interface FeedPage {
  cards: FeedCard[]
  nextCursor: string | null
  theme?: FeedTheme
  counts?: FeedCounts
}

export type FeedViewAbilities = Required<FeedOffers>

export interface FeedEngine {
  id: string
  name: string
  where: 'local' | 'nuvro'
  current: boolean
  ready: boolean
  reason: string | null
}

export interface FeedEngineList {
  engines: FeedEngine[]
  current: string | null
}

export interface FeedSettings {
  defaultEngine: string | null
  /** The engines for which a model can be chosen. */
  modelEngines?: string[]
  defaultModel?: string | null
  /** Why the engine can't run. */
  engineReason: string | null
  everyone?: boolean
}

export interface FeedMember {
  name: string
  role: string | null
  on: boolean
  engine: string | null
  engineName: string | null
}

export interface FeedBulkResult {
  done: string[]
  skipped: { id: string; reason: string | null }[]
}

export interface FeedError {
  status: number
  message: string
  /** The source lacks this ability: one calm line, and no alarm. */
  unavailable: boolean
  noTeam?: true
  code?: string
}

export type FeedResult<Data> = { ok: true; data: Data } | { ok: false; error: FeedError }
