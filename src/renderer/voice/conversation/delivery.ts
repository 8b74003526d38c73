/** A task gives the voice one line to say at once, and exactly one result: as that line, or later. */

export interface TaskProgress {
  started(engine: string): void
  queued(): void
  result(text: string): void
}

export function deliverVoiceTaskResult(
  run: (progress: TaskProgress) => Promise<string | undefined>,
  onLateResult: (text: string) => void,
): Promise<string> {
  return new Promise(resolve => {
    let [hasSpoken, isQueued] = [false, false]
    function say(line: string): void {
      hasSpoken = true
      resolve(line)
    }
    const result = once(
      text => (hasSpoken ? onLateResult : say)(text),
      '[voice] Could not deliver task result',
    )
    const progress: TaskProgress = {
      result,
      started(engine) {
        isQueued = false
        say(`The task has started on ${engine}. You can keep talking; I will report the result here.`)
      },
      queued() {
        isQueued = true
        say('The request is queued behind the current task. I will report its result here.')
      },
    }
    Promise.resolve(progress)
      .then(run)
      .then(
        text => {
          if (!isQueued)
            result(text || 'The request finished without a text result. Check the task for details.')
        },
        error => {
          console.error('[voice] Task failed before completion', error)
          result('The task could not finish. Check its latest state before retrying.')
        },
      )
  })
}

/** Delivers the result of a request that had to wait. `run` settles once the request was handled. */
export async function deliverQueuedVoiceRequest(
  run: () => Promise<string | undefined>,
  onResult: (text: string) => void,
): Promise<void> {
  const text = await run().catch(error => {
    console.error('[voice] Queued request failed', error)
    return 'The queued request could not finish. Check the task before retrying.'
  })
  const deliver = once(onResult, '[voice] Queued result delivery failed')
  deliver(text || 'The queued request finished without a text result. Check the task for details.')
}

/** A listener's own fault must reach neither the task nor the conversation. */
function once(listener: (text: string) => void, failure: string): (text: string) => void {
  let isDelivered = false
  return text => {
    if (isDelivered) return
    isDelivered = true
    try {
      listener(text)
    } catch (error) {
      console.error(failure, error)
    }
  }
}
