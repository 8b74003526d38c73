/** Where the service meets the lane that hands heard work to members. That lane outlives the sessions, as its jobs do. */
import type { Result } from '../../../types'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import type { SavedJob } from './day/dayState'
import type { DayStore } from './day/dayStore'
import type { Decision, Session } from './session'

export interface JobsHost {
  /** The latest session: `idle` before the first start and after a stop. */
  session(): Session
  day: DayStore
  /** Pushes the status. */
  emit(): void
  log: LogTelemetry
}

export interface JobsLane {
  /** An `ambient` session that isn't private listens now, and its day state is loaded. */
  start(session: Session): void
  /** Called for any session. What it saves through `day` is waited for. */
  stop(session: Session): void
  /** The application quits. */
  close(): void
  /** Takes proposals as a model wrote them, and returns the new jobs. */
  queueDeepJobs(proposals: readonly unknown[], decision?: Decision): SavedJob[]
  /** Has an `error` if nothing could be approved; else `ok` tells whether the job was handed on. */
  approveJob(id: string): Promise<Result>
  refreshJobs(options?: { minAgeMs?: number }): Promise<void>
  /** The jobs of every day, as the last refresh read them. */
  savedJobs(): readonly SavedJob[]
}
