import type { Bridge } from '../../../../bridge/page'
import type { NightModeStatus } from '../../../types'

export interface AmbientChange {
  stop: boolean
  start: boolean
  prefs: Parameters<Bridge['nightModeStart']>[0]
  /** Stops a starting session at once, without waiting for the start, which can take minutes. */
  overtakes?: boolean
}

/** Shared by all controls of the window. */
let isChanging = false

/**
 * Stops, starts, or does both in turn. If a step fails, rejects with a message for the person and takes no further one.
 */
export async function changeAmbientMode(
  bridge: Pick<Bridge, 'nightModeStart' | 'nightModeStop'>,
  { stop, start, prefs, overtakes }: AmbientChange,
  onStatus: (status: NightModeStatus) => void,
): Promise<void> {
  async function step(name: 'stop' | 'start', answer: Promise<NightModeStatus>) {
    const status = await answer
    if (!status || status.ok === false) throw new Error(status?.error || `Could not ${name} ambient mode.`)
    onStatus(status)
    if (status.error) throw new Error(status.error)
    if (name === 'stop' && status.state !== 'idle')
      throw new Error('Ambient mode is still stopping. Try again shortly.')
  }

  if (overtakes) return step('stop', bridge.nightModeStop())
  if (isChanging) throw new Error('Ambient mode is changing state. Try again shortly.')
  isChanging = true
  try {
    if (stop) await step('stop', bridge.nightModeStop())
    if (start) await step('start', bridge.nightModeStart(prefs))
  } finally {
    isChanging = false
  }
}
