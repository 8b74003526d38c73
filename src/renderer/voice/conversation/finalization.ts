/**
 * Makes sure that a conversation that has ended here is closed at the backend, too: an account has one at a time, and an
 * abrupt end can leave it open for minutes. Without the service's acknowledgement the backend is asked, a few times.
 */
import { CLOSE_UNCONFIRMED, SESSION_CLOSED, TRANSPORT_DISCONNECTED } from '../session/events'

type Open = 'connecting' | 'live'
type Pending = 'closing' | 'unconfirmed' | 'checking'
type Settled = 'confirmed' | 'still_open' | 'check_failed'

export interface Finalization {
  id: number
  status: Open | Pending | Settled
  beganAt: number
  /** How often the backend was asked. */
  checks: number
  cause?: string
  confirmedBy?: 'ack' | 'backend'
}

export interface FinalizationOptions {
  check(beganAt: number): Promise<{ ok: boolean; open?: number }>
  onChange(record: Finalization): void
  ackTimeoutMs?: number
  autoCheckDelaysMs?: readonly number[]
}

export const needsAttention = ({ status }: Finalization) =>
  status === 'still_open' || status === 'check_failed'
const isOpen = ({ status }: Finalization) => status === 'connecting' || status === 'live'

export function createVoiceFinalizationTracker(options: FinalizationOptions) {
  const { ackTimeoutMs = 4500, autoCheckDelaysMs = [1500, 5000, 15_000] } = options
  const records: Finalization[] = []
  const timers = new Map<number, ReturnType<typeof setTimeout>>()
  const listeners = new Set<() => void>()
  const get = (id: number) => records[id - 1]!

  /** Cancels the check planned for the record. */
  function change(id: number, fields: Partial<Finalization>): void {
    clearTimeout(timers.get(id))
    records[id - 1] = { ...get(id), ...fields }
    options.onChange(get(id))
    for (const listener of listeners) listener()
  }

  function begin(beganAt = Date.now()): number {
    const id = records.length + 1
    change(id, { id, status: 'connecting', beganAt, checks: 0 })
    return id
  }

  function stop(id: number, cause: string): void {
    if (!isOpen(get(id))) return
    change(id, { status: 'closing', cause })
    timers.set(id, setTimeout(checkLater, ackTimeoutMs, id))
  }

  function checkLater(id: number): void {
    change(id, { status: 'unconfirmed' })
    timers.set(id, setTimeout(check, autoCheckDelaysMs[get(id).checks], id, { isAutomatic: true }))
  }

  async function check(id: number, { isAutomatic = false } = {}): Promise<void> {
    const { status, checks, beganAt } = get(id)
    if (isOpen(get(id)) || status === 'confirmed' || status === 'checking') return
    change(id, { status: 'checking', checks: checks + 1 })
    const answer = await options.check(beganAt).catch(() => undefined)
    if (get(id).status !== 'checking') return
    if (answer?.ok && answer.open === 0) change(id, { status: 'confirmed', confirmedBy: 'backend' })
    else if (isAutomatic && checks + 1 < autoCheckDelaysMs.length) checkLater(id)
    else change(id, { status: answer?.ok ? 'still_open' : 'check_failed' })
  }

  return {
    stop,
    check,
    attention: (): Finalization | undefined => records.findLast(needsAttention) ?? records.at(-1),

    begin,

    /** Checks a conversation that an earlier page has left open. */
    resume: (beganAt: number): void => checkLater(begin(beganAt)),

    connected(id: number): void {
      if (get(id).status === 'connecting') change(id, { status: 'live' })
    },

    event(id: number, type: unknown): void {
      const { status, cause = 'server' } = get(id)
      if (type === SESSION_CLOSED && status !== 'confirmed')
        change(id, { status: 'confirmed', confirmedBy: 'ack', cause })
      else if (type === CLOSE_UNCONFIRMED && status === 'closing') checkLater(id)
      else if (type === TRANSPORT_DISCONNECTED && status === 'live') stop(id, 'error')
    },

    waitFor: (id: number, holds: (record: Finalization) => boolean) =>
      new Promise<void>(resolve => {
        function look(): void {
          if (!holds(get(id))) return
          listeners.delete(look)
          resolve()
        }
        listeners.add(look)
        look()
      }),
  }
}
