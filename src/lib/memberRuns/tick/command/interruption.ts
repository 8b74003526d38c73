/**
 * What a signal from outside does to a tick. An engine that runs is stopped, and the tick goes on to its receipt. At any
 * other time the process just ends, as soon as nothing is left half done.
 */
import type { ActiveWorker } from '../../lanes'
import { EXIT_AFTER_SIGTERM } from '../../receipt/tickEnding'

const LAST_WORDS_MS = 15_000

/** Marks work that a signal must not cut in two. */
export type FinishFirst = <Result>(work: Promise<Result>) => Promise<Result>

export function watchInterruption(stop: AbortSignal, worker: ActiveWorker): FinishFirst {
  let unfinished = 0
  let isLeaving = false
  // Nothing has been printed that a pipe could lose, and the lease goes with the process.
  const leave = () => process.exit(EXIT_AFTER_SIGTERM)

  stop.addEventListener('abort', () => {
    setTimeout(leave, LAST_WORDS_MS).unref()
    isLeaving = !worker.stopWorkerChild()
    if (isLeaving && unfinished === 0) leave()
  })

  return work => {
    unfinished++
    return work.finally(() => {
      if (--unfinished === 0 && isLeaving) leave()
    })
  }
}
