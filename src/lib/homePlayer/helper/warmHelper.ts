/** Loading the model takes seconds, so one helper keeps it loaded until no request has come for a while. */
import { rm } from 'node:fs/promises'
import { MINUTE_MS } from '../../base/durations'
import { intentCheckMessages } from '../knobs/intentCheck'
import { reasonCheckMessages, reasonVerifyMessages } from '../knobs/reasonCheck'
import { type HelperNeeds, type HelperProcess, startHelperProcess } from './helperProcess'
import type { ModelMessage } from './protocol'

export const HOME_WARM_IDLE_MS = 10 * MINUTE_MS

export interface WarmHelperNeeds extends HelperNeeds {
  /** 0 means never. */
  idleMs: number
  /** Processed ahead of time, so that the first answer is faster. */
  primeMessages?: () => Promise<ModelMessage[]>
}

export type WarmHelper = ReturnType<typeof createWarmHelper>

export function createWarmHelper({ idleMs, primeMessages, ...helperNeeds }: WarmHelperNeeds) {
  /** Replaced environments from which a helper still runs. */
  const retiring = new Set<string>()
  let current: HelperProcess | undefined
  let primed: HelperProcess | undefined
  let idleTimer: NodeJS.Timeout | undefined

  function forget(): HelperProcess | undefined {
    const helper = current
    current = undefined
    clearTimeout(idleTimer)
    return helper
  }

  const stopWarm = async (): Promise<void> => forget()?.stop()

  function touch(helper: HelperProcess): void {
    if (helper !== current || !idleMs) return
    clearTimeout(idleTimer)
    idleTimer = setTimeout(() => (helper.isBusy() ? touch(helper) : stopWarm()), idleMs).unref()
  }

  async function prime(helper: HelperProcess): Promise<void> {
    await helper.ready
    const messages = await primeMessages?.()
    if (!messages?.length || helper !== current) return
    const checks = [
      intentCheckMessages('hi'),
      reasonCheckMessages('hi', 'Hi.'),
      reasonVerifyMessages('hi', 'Hi.'),
    ]
    await Promise.all([
      helper.send({ prime: true, messages }),
      ...checks.map(check => helper.send({ messages: check, max_tokens: 1 })),
    ])
    primed = helper
  }

  /** The running helper, or a new one. Undefined if none can be started. */
  function startWarm(): HelperProcess | undefined {
    try {
      if (!current) {
        const helper = startHelperProcess(helperNeeds)
        current = helper
        void helper.gone.then(() => helper === current && forget())
        // If this fails, only the first answer takes longer.
        prime(helper).catch(() => {})
      }
    } catch {
      return undefined
    }
    touch(current)
    return current
  }

  return {
    startWarm,
    stopWarm,
    touch,
    retiring: retiring as ReadonlySet<string>,
    isCurrent: (helper: HelperProcess): boolean => helper === current,

    warmState() {
      const loadMs = current?.loadMs() ?? null
      const running = current !== undefined
      return {
        running,
        ready: loadMs !== null,
        primed: running && primed === current,
        loadMs,
        pid: current?.pid,
      }
    },

    /** Lets the helper finish its requests, then deletes the environment that it ran from. */
    async retire(oldEnvironment: string): Promise<void> {
      const helper = forget()
      retiring.add(oldEnvironment)
      helper?.finish()
      await helper?.gone
      // The next build removes what is left.
      await rm(oldEnvironment, { recursive: true, force: true }).catch(() => {})
      retiring.delete(oldEnvironment)
    },
  }
}
