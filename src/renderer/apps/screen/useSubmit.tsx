import { useState } from 'react'
import { messageOf } from '../../../lib/base/errors'

type Status =
  { state: 'idle' | 'working'; message?: undefined } | { state: 'done' | 'failed'; message: string }

/** The state of a write. There is one attempt at a time, so that no late answer overwrites a newer one. */
export function useSubmit(fallback: string) {
  const [status, setStatus] = useState<Status>({ state: 'idle' })
  const isWorking = status.state === 'working'

  /** `attempt` returns the message for success, or throws. */
  async function submit(attempt: () => Promise<string>) {
    if (isWorking) return
    setStatus({ state: 'working' })
    try {
      setStatus({ state: 'done', message: await attempt() })
    } catch (error) {
      setStatus({ state: 'failed', message: error instanceof Error ? messageOf(error, fallback) : fallback })
    }
  }

  return {
    isWorking,
    submit,
    warn: (message: string) => isWorking || setStatus({ state: 'failed', message }),
    statusLine: (
      <span className="apps-submit-status" role="status" data-state={status.state}>
        {status.message}
      </span>
    ),
  }
}
