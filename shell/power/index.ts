/**
 * Reports sleep and the screen's lock, and how long the person has been away. It starts to listen to the system with
 * the first listener. If the system reports nothing, a sleep can still be noticed: the process stands still meanwhile,
 * so a regular tick comes far too late. Then both events are emitted on waking, one after the other.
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

  /**
   * If a tick comes later than twice its interval, the computer was asleep. A busy process is late as well, but never
   * by that much.
   */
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
        // If the system can't be watched, the ticks remain.
        .catch(() => {})
    })
  }

  /**
   * Returns the whole seconds since the person last pressed a key or moved the pointer. Fails if the system doesn't
   * tell.
   */
  async getSystemIdleTime(): Promise<number> {
    const { idleMs } = await this.#system()
    return Math.floor((await idleMs()) / 1000)
  }

  /** Emits each change only once, even if it is reported several times. */
  #tell(event: PowerEvent) {
    const before = [this.#asleep, this.#locked].join()
    if (event === 'suspend' || event === 'resume') this.#asleep = event === 'suspend'
    else this.#locked = event === 'lock-screen'
    if ([this.#asleep, this.#locked].join() !== before) this.emit(event)
  }
}

export const powerMonitor = new PowerMonitor()
