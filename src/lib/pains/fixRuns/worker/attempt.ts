import type { Fleet } from '../fleet'
import type { Job, Progress } from '../job'

/** What the steps of one attempt share. */
export interface Attempt {
  job: Job
  fleet: Fleet
  main: RemoteMain
  verifier: ProblemVerifier
  /** Only where the application itself is fixed: a clone at the base, from which nothing can be published. */
  baseline?: string
  report: (progress: Progress) => void
  /** Throws once the person has stopped the run, or the application has gone. Comes before every risky step. */
  checkStop: () => void
}

export interface RemoteMain {
  /** "origin/main" or "origin/master", and the same without its remote. */
  ref: string
  branch: string
  /** Where it stood when the attempt began. */
  base: string
}

export interface ProblemVerifier {
  command: string
  /** Only where the application itself is fixed: the test that the run has to add, and the gate's text. */
  regression?: string
  gate?: string
}
