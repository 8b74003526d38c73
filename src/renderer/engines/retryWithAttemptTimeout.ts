import { messageOf } from '../../lib/base/errors'

/**
 * Tries again when a job takes too long or fails. An attempt that ran out of time goes on beside its successor, and may
 * still win.
 */
export interface RetryOptions {
  timeoutMs?: number
  maxAttempts?: number
  setTimer?: (ring: () => void, ms: number) => unknown
  clearTimer?: (timer: never) => void
}

export interface RetryResult<Value> {
  value: Value
  attempts: number
  outcome: 'ok' | 'retried'
}

export class RetryError extends Error {
  constructor(
    message: string,
    readonly attempts: number,
    readonly outcome: 'timed_out' | 'failed',
    options?: ErrorOptions,
  ) {
    super(message, options)
  }
}

export function retryWithAttemptTimeout<Value>(
  job: () => Promise<Value>,
  {
    timeoutMs = 10_000,
    maxAttempts = 2,
    setTimer = setTimeout,
    clearTimer = clearTimeout,
  }: RetryOptions = {},
): Promise<RetryResult<Value>> {
  const allowed = Math.max(1, Math.trunc(maxAttempts))
  let attempts = 0
  let running = 0
  let timer: unknown

  return new Promise((resolve, reject) => {
    let isSettled = false
    function settle(tell: () => void): void {
      isSettled = true
      clearTimer(timer as never)
      tell()
    }

    function start(): void {
      const attempt = ++attempts
      running++
      clearTimer(timer as never)
      timer = setTimer(() => {
        const late = `No answer within ${timeoutMs / 1000} s.`
        if (attempts < allowed) start()
        else settle(() => reject(new RetryError(late, attempts, 'timed_out')))
      }, timeoutMs)
      run(job).then(succeed, error => fail(attempt, error))
    }

    function succeed(value: Value): void {
      const outcome = attempts === 1 ? 'ok' : 'retried'
      settle(() => resolve({ value, attempts, outcome }))
    }

    function fail(attempt: number, error: unknown): void {
      running--
      if (isSettled) return
      if (attempt === attempts && attempts < allowed) start()
      else if (running === 0 && attempts === allowed) {
        const message = messageOf(error)
        settle(() => reject(new RetryError(message, attempts, 'failed', { cause: error })))
      }
    }

    start()
  })
}

/** A job that throws at once has failed like any other. */
const run = async <Value>(job: () => Promise<Value>): Promise<Value> => job()
