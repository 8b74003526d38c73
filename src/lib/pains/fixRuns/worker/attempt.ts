import type { Fleet } from '../fleet'
import type { Job, Progress } from '../job'

/** Shared by the steps of one attempt. */
export interface Attempt {
  job: Job
  fleet: Fleet
  main: RemoteMain
  verifier: ProblemVerifier
  /** Only for a fix of the application itself: a clone of the base from which nothing can be pushed. */
  baseline?: string
  report: (progress: Progress) => void
  /** Throws once the person has stopped the run, or the application has ended. Called before every risky step. */
  checkStop: () => void
}

export interface RemoteMain {
  /** "origin/main" or "origin/master"; `branch` is the same without the remote. */
  ref: string
  branch: string
  /** The branch's commit when the attempt began. */
  base: string
}

export interface ProblemVerifier {
  command: string
  /** Only for a fix of the application itself: the test that the run must add, and the gate's text. */
  regression?: string
  gate?: string
}
