/** Loading the model takes seconds, so one helper keeps it loaded until nobody has asked for a while. */
import { rm } from 'node:fs/promises'
import { MINUTE_MS } from '../../base/durations'
import { intentCheckMessages } from '../knobs/intentCheck'
import { reasonCheckMessages, reasonVerifyMessages } from '../knobs/reasonCheck'
import { type HelperNeeds, type HelperProcess, startHelperProcess } from './helperProcess'
import type { ModelMessage } from './protocol'

export const HOME_WARM_IDLE_MS = 10 * MINUTE_MS

export interface WarmHelperNeeds extends HelperNeeds {
  /** 0 for never. */
  idleMs: number
  /** Read ahead, so that the first answer doesn't begin with them. */
  primeMessages?: () => Promise<ModelMessage[]>
}

export type WarmHelper = ReturnType<typeof createWarmHelper>

export function createWarmHelper({ idleMs, primeMessages, ...helperNeeds }: WarmHelperNeeds) {
  /** Environments that were replaced while a helper still runs from them. */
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

  /** The one that runs, or a new one. Nothing when none can be started. */
  function startWarm(): HelperProcess | undefined {
    try {
      if (!current) {
        const helper = startHelperProcess(helperNeeds)
        current = helper
        void helper.gone.then(() => helper === current && forget())
        // Without it the first answer only takes longer.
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

    /** Lets the helper finish what it was asked, then deletes the environment that it ran from. */
    async retire(oldEnvironment: string): Promise<void> {
      const helper = forget()
      retiring.add(oldEnvironment)
      helper?.finish()
      await helper?.gone
      // What stays is removed by the next build.
      await rm(oldEnvironment, { recursive: true, force: true }).catch(() => {})
      retiring.delete(oldEnvironment)
    },
  }
}
