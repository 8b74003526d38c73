/** One line of the report. */
export interface Measurement {
  name: string
  unit: 'ms' | 'MB' | '%' | 'characters' | 'requests' | 'programs'
  runs: number[]
  /**
   * The same measurement without any of our code, such as the browser with an empty page. The two are measured in
   * turns.
   */
  bare?: { name: string; runs: number[] }
  /** The highest acceptable value. If there is a bare figure, it is a multiple of that. */
  aim: number
  /**
   * This much more than the bare figure is acceptable too: nobody notices it, even if it is a large multiple of a small
   * figure.
   */
  unnoticed?: number
}

/** The environment of the screen on which windows open during a measurement. */
export type Screen = Record<string, string>

export type Measure = (screen: Screen) => Promise<Measurement[]>
