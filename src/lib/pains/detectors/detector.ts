import type { Fields } from '../../base/json/fields'
import type { TelemetryRow } from '../../telemetry/viewIncidents'
import type { Finding } from '../finder/pain'
import type { Sources } from '../finder/sources'

/** The logs, cut to the window that is looked at. Only the listener's progress is whole. */
export interface AnalysisContext extends Pick<Sources, 'teamRuns' | 'gates' | 'gateChecks' | 'sleepWindows'> {
  now: number
  personName: string
  tel: TelemetryRow[]
  /** The telemetry of these kinds, in the order of the log. */
  rowsOf(...kinds: string[]): TelemetryRow[]
  progress: Fields[]
}

/** A finding without events is no pain: a detector needn't leave it out itself. */
export type Detector = (context: AnalysisContext) => Finding[]

export const OWNERS = {
  inbox: 'integrator',
  boot: 'health-sentinel',
  mainLoop: 'health-sentinel',
  teamChat: 'chat-experience-lead',
  turnInterrupted: 'chat-experience-lead',
  engine: 'devin-engine-owner',
  updater: 'release-sentinel',
  listener: 'voice-owner',
  browser: 'browser-dev',
  teamRuns: 'validator',
} as const

/** Takes the pains that are in nobody's lane, and those whose owner can't run. */
export const FALLBACK_OWNER = 'health-sentinel'

/** The name of the first rule whose pattern is found in the text. */
export const firstMatch = <Name extends string>(rules: [Name, RegExp][], text: string): Name | undefined =>
  rules.find(([, pattern]) => pattern.test(text))?.[0]
