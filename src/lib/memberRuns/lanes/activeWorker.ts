export type ActiveWorker = ReturnType<typeof createActiveWorker>

/** The place of the one engine that a tick runs at a time, through which a stop reaches it. */
export function createActiveWorker() {
  let stopRunning: (() => void) | undefined
  let isStopped = false

  return {
    /** Answers the function that empties the place again. */
    hold(stop: () => void): () => void {
      stopRunning = stop
      return () => {
        if (stopRunning === stop) stopRunning = undefined
      }
    },

    /** Whether an engine was running. The stop lasts: no lane starts one afterwards. */
    stopWorkerChild(): boolean {
      isStopped = true
      stopRunning?.()
      return stopRunning !== undefined
    },

    isStopped: () => isStopped,
  }
}
