/**
 * One listening session, from a start to its stop. Every start makes a new one with new lanes, and one that has ended
 * never listens again: the record is its own token. After each wait a lane asks whether its session still listens and,
 * where speech follows, whether the reply epoch is still the same.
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
  /** From a wake until its answer has settled. */
  isAnswering: boolean
  /** The cloud engine refused access: lines are kept, and nothing is answered. */
  isCaptureOnly: boolean
}

/** The heard line behind something that is done. */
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
  /** Both let no text through in a private session. */
  log: LogTelemetry
  logEvent(event: string, fields: Fields): void
  /** Offers the person something that this session did, to be marked. */
  register(item: Omit<NewOutcomeItem, 'sessionAt'>): void
}

/** What one session leaves to the next. */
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

/** A session whose listener is being restarted neither listens nor is over. */
export const isOver = ({ state }: Session): boolean => state === 'stopping' || state === 'idle'

/** The test for a reply that begins now: it is stale once the session is over or the person has talked over it. */
export function watchReply(session: Session): () => boolean {
  const { replyEpoch } = session
  return () => isOver(session) || session.replyEpoch !== replyEpoch
}
