/** Work that its caller can stop. Inside the work, a signal reports the stop. */

export interface Stoppable<Value> {
  child: { kill(): void; destroy(): void }
  /** After a stop it rejects with "stopped" and the `signal` SIGTERM. */
  done: Promise<Value>
}

export function stoppable<Value>(work: (signal: AbortSignal) => Promise<Value>): Stoppable<Value> {
  const stop = new AbortController()
  const kill = () => stop.abort(Object.assign(new Error('stopped'), { signal: 'SIGTERM' }))
  // After a stop, the work counts as stopped however it ends.
  return {
    child: { kill, destroy: kill },
    done: work(stop.signal).finally(() => stop.signal.throwIfAborted()),
  }
}

/** Starts one step of a piece of work and waits for it. Stopping the work stops the step. */
export async function asStep<Value>(signal: AbortSignal, start: () => Stoppable<Value>): Promise<Value> {
  signal.throwIfAborted()
  const { child, done } = start()
  signal.addEventListener('abort', child.kill)
  return done.finally(() => signal.removeEventListener('abort', child.kill))
}
