/** Listening in the background: what was heard, answered and handed to members. */

export interface NightModeStatus {
  ok: boolean
  state: 'idle' | 'starting' | 'listening' | 'stopping'
  /** A refusal holds only `ok`, `state` and `error`. */
  preset?: 'ambient' | 'night'
  privateMode?: boolean
  mind?: { cards: number }
  /** When the night went quiet. */
  quiet?: string | null
  pid?: number | null
  dir?: string | null
  date?: string | null
  livePath?: string | null
  ideasPath?: string | null
  startedAt?: string | null
  mic?: string
  wakeWords?: string[]
  linesHeard?: number
  answers?: number
  creditsSpent?: number
  fastEngine?: 'claude' | 'nuvro' | 'olni' | (string & {})
  speaking?: boolean
  /** Rises with every spoken answer. */
  speechId?: number
  /** Whether speaking into an answer stops it. */
  interruption?: { ready: boolean; error: string | null }
  lastAnswerAt?: string | null
  error?: string | null
  review?: AmbientReview | null
  reviewOnly?: boolean
  /** Decides whether a line without a wake word was meant for the application. */
  judge?: { backend: string; dryRun: boolean; calls: number; lastError: string | null }
  ambient?: {
    lastLines: { at: string; text: string }[]
    ideas: { title: string; why: string }[]
    fast: { heard: string; heardAt: string; said: string; saidAt: string }
    deepSaid: { text: string; at: string }
    answerItems: { id: string; label: string; line: string }[]
    creditsSpent: number
    autoActions: AmbientAutoAction[]
    /** Includes jobs of earlier sessions. */
    jobUpdates: AmbientJob[]
    jobs: AmbientJob[]
    mic: { status: string; message: string; restarts: number; at: string } | null
  }
  /** The slower engine that thinks about what was heard. */
  deep?: {
    engine: string
    model: string | null
    effort: string | null
    cadenceMs: number
    running: boolean
    ticks: number
    lastTickAt: string | null
    lastSaid: string | null
  }
  progressLine?: string
  /** True when a session was already running. */
  already?: boolean
}

export interface NightModeMic {
  /** `default`, or a number. */
  index: string
  name: string
}

export interface NightDeepSettings {
  engine?: string
  model?: string
  effort?: string
  cadenceSec?: number
  cadenceMs?: number
  enabled?: boolean
}

export type AmbientTap = 'Used' | 'Not used' | 'Wrong'

/** Something done or said because of a heard line, for the person to judge. */
export interface AmbientOutcomeItem {
  id: string
  kind: 'auto-action' | 'job' | 'spoken-answer' | (string & {})
  sessionAt: string
  line: string
  label: string
  previous_lines?: string[]
  /** The probability that the line was meant for the application. */
  probability: number | null
  at?: string
  heard_at?: string | null
  tap: AmbientTap | null
}

/** An earlier session with items that the person hasn't judged yet. */
export interface AmbientReview {
  date: string
  sessionAt: string
  items: AmbientOutcomeItem[]
}

/** An action without a wake word. */
export interface AmbientAutoAction {
  id: string
  outcomeId: string
  at: string
  kind: 'media' | 'app' | 'job' | (string & {})
  label: string
  heard: string
  probability: number | null
  previous_lines?: string[]
  undoable: boolean
  undone: boolean
}

/** Work that was requested aloud. */
export interface AmbientJob {
  id: string
  title: string
  status:
    | 'queued'
    | 'needs_user'
    | 'delegated'
    | 'waiting'
    | 'review'
    | 'unverified'
    | 'done'
    | 'failed'
    | 'archived'
    | (string & {})
  outcomeId?: string
  line?: string
  sessionAt?: string
  probability?: number | null
  taskId?: string | null
  owner?: string | null
  engine?: string | null
  model?: string | null
  estimateCredits?: number | null
  actualCredits?: number | null
  approvalRequired: boolean
  error?: string | null
  taskStatus?: string | null
  result?: string | null
  proof?: string | null
  completedAt?: string | null
  artifacts?: string[]
  [detail: string]: unknown
}
