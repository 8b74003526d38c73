/**
 * Sleep, the screen's lock, and how long the person has been away. The system is listened to from the first listener
 * on. Where it says nothing, a sleep still shows: time goes on and the process doesn't, so on waking a regular tick
 * comes far too late. Listeners then hear of both, one after the other.
 */
import { EventEmitter } from 'node:events'

export type PowerEvent = 'suspend' | 'resume' | 'lock-screen' | 'unlock-screen'

export interface PowerSystem {
  watch(tell: (event: PowerEvent) => void): Promise<unknown>
  idleMs(): Promise<number>
}

const thisSystem = (): Promise<PowerSystem> =>
  process.platform === 'darwin' ? import('./mac') : import('./linux')

export class PowerMonitor extends EventEmitter<Record<PowerEvent, []>> {
  readonly #system: () => Promise<PowerSystem>
  #asleep = false
  #locked = false

  /** Ticks that come later than twice their time tell of a sleep. A busy process is late as well, but not by that. */
  constructor({ tickMs = 10_000, now = Date.now, system = thisSystem } = {}) {
    super()
    this.#system = system
    ;(this as EventEmitter).once('newListener', () => {
      let last = now()
      const tell = (event: PowerEvent) => {
        if (event === 'resume') last = now()
        this.#tell(event)
      }
      setInterval(() => {
        if (now() - last > 2 * tickMs) {
          tell('suspend')
          tell('resume')
        }
        last = now()
      }, tickMs).unref()
      system()
        .then(({ watch }) => watch(tell))
        // The ticks remain.
        .catch(() => {})
    })
  }

  /** Whole seconds since the last key or move of the pointer. Fails where the system doesn't say. */
  async getSystemIdleTime(): Promise<number> {
    const { idleMs } = await this.#system()
    return Math.floor((await idleMs()) / 1000)
  }

  /** Each change is told once, however many notice it. */
  #tell(event: PowerEvent) {
    const before = [this.#asleep, this.#locked].join()
    if (event === 'suspend' || event === 'resume') this.#asleep = event === 'suspend'
    else this.#locked = event === 'lock-screen'
    if ([this.#asleep, this.#locked].join() !== before) this.emit(event)
  }
}

export const powerMonitor = new PowerMonitor()
