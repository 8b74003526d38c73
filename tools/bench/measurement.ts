/** One line of the report. */
export interface Measurement {
  name: string
  unit: 'ms' | 'MB' | '%' | 'characters' | 'requests' | 'programs'
  runs: number[]
  /** The same without any of our code, such as the browser with an empty page, measured in turns with ours. */
  bare?: { name: string; runs: number[] }
  /** The most that it should be; with a bare figure beside it, a multiple of that. */
  aim: number
  /** So much more than the bare figure is fine too: nobody notices it, whatever multiple of a small figure it is. */
  unnoticed?: number
}

/** Where windows show while something is measured. */
export type Screen = Record<string, string>

export type Measure = (screen: Screen) => Promise<Measurement[]>
