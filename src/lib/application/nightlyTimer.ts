const NIGHTLY_HOUR = 4

/** Starts a job at every local 04:00, without keeping the application alive. Answers the function that ends it. */
export function everyNight(job: () => void): () => void {
  let timer: NodeJS.Timeout

  // Armed anew each time: a day is not always 24 hours long.
  function arm() {
    const now = Date.now()
    const next = new Date(now)
    if (next.getHours() >= NIGHTLY_HOUR) next.setDate(next.getDate() + 1)
    timer = setTimeout(fire, next.setHours(NIGHTLY_HOUR, 0, 0, 0) - now).unref()
  }

  function fire() {
    arm()
    job()
  }

  arm()
  return () => clearTimeout(timer)
}
