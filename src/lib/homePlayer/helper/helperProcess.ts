/** One `serve` run of the helper program: the model stays loaded, and ids distinguish the requests. */
import { type Fields, textOf } from '../../base/json/fields'
import type { SetupLimits } from '../setup/runStep'
import type { Launch, LaunchPlan } from './launchPlans'
import { type ModelAnswer, modelAnswerOf, readEvents } from './protocol'

interface Pending {
  resolve(answer: ModelAnswer): void
  reject(failure: Error): void
  onDelta?: (text: string) => void
}

export interface HelperNeeds {
  launch: Launch
  plan: LaunchPlan
  now: () => number
  /** A request that exceeds them hangs, and would block the next ones. */
  limits: Pick<SetupLimits, 'loadMs' | 'cancelMs'>
}

export type HelperProcess = ReturnType<typeof startHelperProcess>

export function startHelperProcess({ launch, plan, now, limits }: HelperNeeds) {
  const startedAt = now()
  const { child, end } = launch(plan)
  const pending = new Map<unknown, Pending>()
  let lastId = 0
  let loadMs: number | null = null
  let failure: Error | undefined

  child.stderr.resume()
  // The program's exit reports the failure.
  child.stdin.on('error', () => {})
  const write = (line: Fields) => void child.stdin.write(`${JSON.stringify(line)}\n`)

  const gone = new Promise<Error>(resolve => {
    child.on('error', resolve)
    child.on('close', code => resolve(new Error(`helper exited ${code}`)))
  }).then(reason => {
    failure = reason
    for (const { reject } of pending.values()) reject(reason)
    pending.clear()
    return reason
  })

  const loading = setTimeout(end, limits.loadMs).unref()
  const ready = new Promise<void>((resolve, reject) => {
    void gone.then(reject)
    readEvents(child.stdout, event => {
      if (event.type !== 'ready') return hear(event)
      clearTimeout(loading)
      loadMs ??= now() - startedAt
      resolve()
    })
  })
  // The helper may die while nobody waits for it.
  ready.catch(() => {})

  function hear(event: Fields): void {
    const request = pending.get(event.id)
    if (!request) return
    if (event.type === 'delta') return void (textOf(event.text) && request.onDelta?.(textOf(event.text)))
    pending.delete(event.id)
    if (event.type === 'result' || event.type === 'done') request.resolve(modelAnswerOf(event))
    else request.reject(new Error(textOf(event.error) || 'helper error'))
  }

  return {
    pid: child.pid,
    ready,
    gone,
    /** Null until the helper is ready. */
    loadMs: () => loadMs,
    isBusy: () => pending.size > 0,

    /** The signal asks the helper to end this request; the promise settles when it has. */
    send(fields: Fields, { onDelta, signal }: { onDelta?: Pending['onDelta']; signal?: AbortSignal } = {}) {
      const id = ++lastId
      let patience: NodeJS.Timeout | undefined
      function cancel(): void {
        write({ type: 'cancel', id })
        patience = setTimeout(end, limits.cancelMs).unref()
      }
      signal?.addEventListener('abort', cancel)
      return new Promise<ModelAnswer>((resolve, reject) => {
        if (failure) throw failure
        write({ ...fields, id })
        pending.set(id, { resolve, reject, onDelta })
      }).finally(() => {
        signal?.removeEventListener('abort', cancel)
        clearTimeout(patience)
      })
    },

    /** Lets it answer all requests and exit. */
    finish: () => void child.stdin.end(),

    stop(): Promise<void> {
      child.stdin.end()
      return end()
    },
  }
}
