/**
 * Tells that the computer slept. The system asks nobody here before it sleeps: while it does, time goes on and the
 * process doesn't, so on waking a regular tick comes far too late. Listeners then hear of both, one after the other.
 */
import { EventEmitter } from 'node:events'

export class PowerMonitor extends EventEmitter<{ suspend: []; resume: [] }> {
  /** Ticks that come later than twice their time tell of a sleep. A busy process is late as well, but not by that. */
  constructor({ tickMs = 10_000, now = Date.now } = {}) {
    super()
    let last = now()
    const timer = setInterval(() => {
      const slept = now() - last > 2 * tickMs
      last = now()
      if (!slept) return
      this.emit('suspend')
      this.emit('resume')
    }, tickMs)
    timer.unref()
  }
}

export const powerMonitor = new PowerMonitor()
