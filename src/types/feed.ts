/** The answer of every request to the feed. */
export interface FeedIpcResult<Data = unknown> {
  ok: boolean
  data?: Data
  /** As on the web: 401 sign in, 404 not there, 409 changed meanwhile; 0 when nothing was reached. */
  status?: number
  /** For the person; may be empty. */
  message?: string
  code?: string
  /** This tool or backend doesn't know the request. */
  unavailable?: boolean
  /** The folder has no team yet. */
  noTeam?: boolean
  busy?: boolean
  /** Automatic starts are switched off. */
  autoOff?: boolean
}

/** Where a project's feed comes from. */
export type FeedSource = { kind: 'local'; projectPath: string } | { kind: 'cloud'; businessId: string }

export type FeedFilter = 'all' | 'needs_decision' | 'working' | 'done'
export type FeedChoice = 'approve' | 'dismiss'

/** `scroll` and `heartbeat` happen by themselves; with the others the person asks. */
export type FeedPingReason = 'scroll' | 'heartbeat' | 'event' | 'refresh' | 'more'

/** What a window may offer in a feed. */
export interface FeedOffers {
  /** Only business computers set it; a local project always takes posts. */
  post?: boolean
  askAny: boolean
  replies: boolean
  startGoal: boolean
  replyMax: number
  discuss: boolean
  postMax: number
  work: boolean
  independent: boolean
  clear: boolean
  setup?: boolean
  dismiss?: boolean
}

// The `Wire` records are what the tool and the backend should send. They arrive unchecked.

export interface FeedPageWire {
  version: string
  cards: FeedCardWire[]
  next_cursor: string | null
  counts?: Record<string, number>
  theme?: { text: string }
}

export interface FeedAuthorWire {
  id: string
  name: string
  type: 'user' | 'agent'
}

export interface FeedCardWire {
  /** Ends in `:accept` when approving the card accepts a task's result. */
  id: string
  kind: 'proposal' | 'question' | 'post' | 'update' | 'result'
  title: string
  body: string
  author: FeedAuthorWire
  created_at: string
  state: 'pending' | 'working' | 'done' | 'failed'
  needs_decision: boolean
  can_decide?: boolean
  cannot_decide_reason?: string
  decision?: FeedDecisionWire | null
  /** Approved, and waiting until a member is free. */
  waiting?: boolean
  run?: {
    status: 'running' | 'queued'
    /** 1 is next. */
    position?: number
    queued_at?: string
    started_at?: string
    limit_minutes?: number
  }
  source?: { type: string; id: string }
  proof?: {
    summary: string
    checks: { name: string; passed: boolean; passed_case?: string; passed_tests?: number }[]
  }
  attempt?: number
  last_failure?: string | { reason: string }
  /** The card whose work this result reports. */
  result_of?: string
  trail?: Record<string, unknown>
  guarded_lane?: string
  detail?: string
  why?: string
  story?: string[]
  visual?: { kind: string } & Record<string, unknown>
  backers?: { id: string; name: string }[]
  backer_count?: number
  message_count?: number
  last_message_at?: string
  revised_at?: string
  pass_count?: number
  seen?: boolean
  dismissed?: boolean
  reply_pending?: boolean
  progress?: string | { text: string }
  sparked_by?: string
  powered_by?: string
  /** There, even if empty, when the source takes reactions. */
  reactions?: { emoji: string; count: number; by: { name: string }[]; mine: boolean }[]
  replies?: FeedReplyWire[]
  reply_count?: number
  discussion?: Record<string, unknown>
  outcome?: Record<string, unknown>
  work?: FeedWorkWire[]
}

export interface FeedDecisionWire {
  choice: FeedChoice
  by: string
  at: string
  note: string | null
}

export interface FeedDecideAnswer {
  card: FeedCardWire | null
  decision: FeedDecisionWire
  outcome: { started: unknown; reason: unknown; mission_task_id: string | null }
  replayed: boolean
  waiting: boolean
}

/** A comment on a card. */
export interface FeedReplyWire {
  id: string
  author: FeedAuthorWire
  text: string
  at: string
  kind?: string
  source?: string
  powered_by?: string
}

/** A comment that was turned into a member's work. */
export interface FeedWorkWire {
  id: string
  reply_id: string
  member: string
  status: 'starting' | 'waiting' | 'working' | 'review' | 'done' | 'needs_you' | 'failed'
  message?: string | null
  progress?: string
  card_id?: string | null
  result_card_id?: string | null
  can_retry?: boolean
  next_owner?: string | null
  next_owner_name?: string | null
  next_action?: string | null
  receipt_state?: string
  accepted_at?: string | null
  context_text?: string | null
  routed_via?: string | null
}

/** What the person saw or decided, without any words of a card. */
export interface FeedReadingEvent {
  event: 'session_start' | 'session_end' | 'card_seen' | 'card_dwell' | 'card_decide'
  session_id: string
  at: string
  card_id?: string
  ms?: number
  choice?: FeedChoice | 'adjust'
}

/** A piece of a streamed answer or round. `src/lib/feed/streams/` has the kinds and their fields. */
export type FeedStreamEvent = { streamId: string; kind: string } & Record<string, unknown>
