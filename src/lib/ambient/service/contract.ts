/** What the ambient service offers, and what it needs of the rest of the application. */
import type {
  AmbientOutcomeItem,
  AmbientReview,
  NightDeepSettings,
  NightModeMic,
  NightModeStatus,
  Result,
} from '../../../types'
import type { QueueFileOperation } from '../../base/files/fileQueue'
import type { Fields } from '../../base/json/fields'
import type { Machine } from '../../base/machine'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import type { JobsHost, JobsLane } from './jobsLane'
import type { Screen } from './judge/screen'
import type { JudgeVerdict } from './judge/tier'
import type { Timings } from './settings'

export type Awaitable<Value> = Value | Promise<Value>

export interface NightModeService {
  start(options?: StartOptions): Promise<NightModeStatus>
  /** Never fails. A second call joins the first. */
  stop(options?: StopOptions): Promise<NightModeStatus & { ideas?: IdeasWritten }>
  /** Ends listening when the application quits. Undefined if there is nothing to wait for. */
  shutdown(): Promise<void> | undefined
  status(): NightModeStatus
  /** The window's microphone monitor reports whether it runs, or that the person spoke over an utterance. */
  interruption(payload: Interruption): NightModeStatus
  refreshReview(): Promise<AmbientReview | null>
  listMics(): Promise<{ ok: true; mics: NightModeMic[] }>
  writeIdeasFile(options?: StopOptions): Promise<IdeasWritten>
  undoAutoAction(id: string): Promise<Result<{ id?: string }>>
  approveJob(id: string): Promise<NightModeStatus>
  refreshJobs: JobsLane['refreshJobs']
}

/** As a window sent them: the service trusts no type. */
export interface StartOptions {
  mic?: string
  wakeWords?: string[] | string
  preset?: string
  privateMode?: boolean
  projectPath?: string | null
  maxDelegatedJobs?: number | string | null
  sleepPlaylist?: string
  quietMinutes?: number
  fastEngine?: string
  deep?: NightDeepSettings
}

export interface StopOptions {
  reason?: string
  /** Waits less for the listener, and calls no model. */
  fast?: boolean
}

export type IdeasWritten = Result<{ path?: string }>

export interface Interruption {
  action?: 'ready' | 'unavailable'
  speechId?: number
}

export interface NightModeNeeds {
  /** Holds the day folders. */
  nightRoot: string
  /** Where earlier releases kept them. */
  legacyRoot?: string
  listenerScript: string
  machine: Machine
  /** The processes that the system takes for this application, with its browser's. */
  ownProcessIds(): readonly number[]
  /** In the person's own Chrome, even if another program runs under that name. False when nothing took the link. */
  openInChrome(url: string): Promise<boolean>
  /** The environment of every child process. `uv`, `ffmpeg` and `yt-dlp` are found on its PATH. */
  env: NodeJS.ProcessEnv
  queueFileOperation: QueueFileOperation
  onStatus(status: NightModeStatus): void
  log: LogTelemetry
  resolveClaudeBin(): Promise<string>
  resolveCodexBin(): Promise<string>
  localClaudeReady(): Promise<boolean>
  classifyAmbientIntent(input: { line: string; previous_lines: string[] }): { captureOnly: boolean }
  ambientWorkRequested(line: string): boolean
  learning: Learning
  createJobs(host: JobsHost): JobsLane
  /** Opens the mind for a private session. */
  createMind(): Awaitable<PrivateMind>
  nuvro?: CloudAnswers
  /** Without a judge, only wake words act. */
  judge?: Judge
  /** Logs verdicts and wakes without acting on them. */
  judgeDryRun?: boolean
  onJudgment?(entry: Fields): void
  answerModel?: string
  /** These four replace the engines and the look at the screen. */
  answerWith?: Ask
  summarizeWith?(prompt: string): Promise<string>
  deepThinkWith?(prompt: string, choice: { engine: string; model: string; effort: string }): Promise<string>
  captureScreen?(): Promise<Screen | null>
  timings?: Partial<Timings>
  now?: () => number
}

/** Returns the whole reply, and passes on its pieces as they arrive. */
export type Ask = (prompt: string, onDelta: (text: string) => void) => Promise<string>

export interface Learning {
  /** How sure the judge has to be before anything is done. */
  bar(): Awaitable<number>
  register(date: string, item: NewOutcomeItem): Awaitable<unknown>
  pendingReview(excludedSessionAt?: string): Awaitable<AmbientReview | null>
}

export type NewOutcomeItem = Omit<AmbientOutcomeItem, 'heard_at' | 'tap'> & { heardAt?: string | null }

export interface Judge {
  backend?: string
  enabled?: boolean
  judge(input: { line: string; previous_lines: string[]; screen: Screen | null }): Promise<JudgeVerdict>
}

export interface CloudAnswers {
  /** A refusal of access fails with `statusCode` 401 or 403. */
  ask(
    prompt: string,
    options: {
      model: string
      maxOutputTokens: number
      onDelta?(text: string): void
      onCharge(credits: number): void
    },
  ): Promise<string>
  /** Cancels every turn in flight. */
  stop(): void
}

export interface PrivateMind {
  addIdea(text: string, options: { at: string }): Promise<unknown>
  answer(prompt: string, options: { onText(text: string): void }): Promise<string>
  close(): Awaitable<unknown>
}
