import { windowStorage } from '../../windowStorage'

const WIDTH_KEY = 'tarquen:browser-pane-width:v1'
const FRACTION = { min: 0.2, usual: 0.48, max: 0.8 }

export const PANE_WIDTH = { preferred: 680, min: 340 }

/** Saved as a share of the window, so that it fits other window sizes. */
export const paneWidth = {
  get max() {
    return innerWidth * FRACTION.max
  },
  read(): number {
    const fraction = Number(windowStorage.read(WIDTH_KEY)) || FRACTION.usual
    const clamped = Math.min(FRACTION.max, Math.max(FRACTION.min, fraction))
    return Math.max(PANE_WIDTH.min, Math.round(clamped * innerWidth))
  },
  write: (width: number) => windowStorage.write(WIDTH_KEY, String(width / (innerWidth || 1))),
}
