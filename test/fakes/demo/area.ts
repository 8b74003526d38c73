import type { Project } from '../../../src/types'

/** What one area adds to the demo: each file in areas/ exports one as `demo`. Their order means nothing. */
export interface DemoArea {
  /** Writes the first content, once: later changes stay. */
  lay?(home: DemoHome): void
  /** Writes what must be fresh, at every start. */
  renew?(home: DemoHome): void
  /** Starts the area's stand-ins, and answers the settings under which the application finds them. */
  start?(place: { home: string; fakes: string }): Settings | Promise<Settings>
}

export interface DemoHome {
  home: string
  /** The one project; its folder is `garden`. */
  project: Project
  now: number
  /** A file below the home folder: text as it is, anything else as JSON. */
  write(file: string, content: unknown): void
}

export type Settings = Record<string, string>

/** Named by their files. */
export const demoAreas = Object.entries(
  import.meta.glob<{ demo: DemoArea }>('./areas/*.ts', { eager: true }),
).map(([file, { demo }]) => ({ name: file.slice('./areas/'.length, -'.ts'.length), ...demo }))
