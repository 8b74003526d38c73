import { SHORT_WAKE, type WakeOptions } from '../state/memberActions'

export interface WakeChoice {
  /** Follows "Awake" and "Waking". */
  phrase: string
  options: WakeOptions & { label: string }
}

/** The board shows the run itself, so no log is opened over it. */
export const WAKE_CHOICES: readonly WakeChoice[] = [
  SHORT_WAKE,
  { label: '1 hour', maxTicks: 4, maxWallSeconds: 3600, cadence: '15m' },
  { label: '4 hours', maxTicks: 16, maxWallSeconds: 14_400, cadence: '15m' },
].map(options => ({ phrase: `for ${options.label}`, options: { ...options, openTodayLog: false } }))
