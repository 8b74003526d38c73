/**
 * One listening session, from a start to its stop. Every start makes a new record with new lanes, and an ended session
 * never listens again. After each wait a lane asks whether its session still listens and, where speech follows, whether
 * the reply epoch is still the same.
 */
import type { NightModeStatus } from '../../../types'
import type { Fields } from '../../base/json/fields'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import type { Children } from './children'
import type { NewOutcomeItem, NightModeNeeds } from './contract'
import type { DayFolder } from './day/dayFolder'
import type { DayStore } from './day/dayStore'
import type { Settings, Timings } from './settings'

export interface Session {
  state: NightModeStatus['state']
  /** Rises when the person talks over an answer. */
  replyEpoch: number
  settings: Settings
  /** Kept past midnight. */
  readonly folder: DayFolder
  /** Names the session in files. Empty until its listener is launched. */
  startedAt: string
  lastError: string
  linesHeard: number
  /** The last raw lines, as context for the next. */
  recentLines: string[]
  /** True from a wake until its answer has settled. */
  isAnswering: boolean
  /** After the cloud engine refused access, lines are saved and nothing is answered. */
  isCaptureOnly: boolean
}

/** The heard line that led to an action. */
export interface Decision {
  line: string
  previous_lines: string[]
  /** How sure the judge was. */
  p?: number | null
  heardAt?: string | null
}

/** What every lane of a session works with. */
export interface LaneContext {
  session: Session
  needs: NightModeNeeds
  timings: Timings
  day: DayStore
  children: Children
  lasting: Lasting
  now(): number
  isoNow(): string
  /** Pushes the status. */
  emit(): void
  /** `log` and `logEvent` never log text of a private session. */
  log: LogTelemetry
  logEvent(event: string, fields: Fields): void
  /** Asks the person to mark something that this session did. */
  register(item: Omit<NewOutcomeItem, 'sessionAt'>): void
}

/** What a session passes on to the next. */
export interface Lasting {
  speechId: number
  autoActionCount: number
  isMonitorReady: boolean
}

export const newSession = (state: 'idle' | 'starting', settings: Settings, folder: DayFolder): Session => ({
  state,
  replyEpoch: 0,
  settings,
  folder,
  startedAt: '',
  lastError: '',
  linesHeard: 0,
  recentLines: [],
  isAnswering: false,
  isCaptureOnly: false,
})

export const isListening = ({ state }: Session): boolean => state === 'listening'

/** While its listener restarts, a session isn't listening, but not over either. */
export const isOver = ({ state }: Session): boolean => state === 'stopping' || state === 'idle'

/** Returns a test for a new reply: it is stale once the session is over or the person has talked over it. */
export function watchReply(session: Session): () => boolean {
  const { replyEpoch } = session
  return () => isOver(session) || session.replyEpoch !== replyEpoch
}
