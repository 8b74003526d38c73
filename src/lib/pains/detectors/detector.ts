import type { Fields } from '../../base/json/fields'
import type { TelemetryRow } from '../../telemetry/viewIncidents'
import type { Finding } from '../finder/pain'
import type { Sources } from '../finder/sources'

/** The logs within the analysed period. Only the listener's progress is complete. */
export interface AnalysisContext extends Pick<Sources, 'teamRuns' | 'gates' | 'gateChecks' | 'sleepWindows'> {
  now: number
  personName: string
  tel: TelemetryRow[]
  /** The telemetry rows of these kinds, in log order. */
  rowsOf(...kinds: string[]): TelemetryRow[]
  progress: Fields[]
}

/** May include findings without events, which are dropped later. */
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

/** Gets pains without a responsible member, and those whose owner can't run. */
export const FALLBACK_OWNER = 'health-sentinel'

/** The name of the first rule whose pattern matches the text. */
export const firstMatch = <Name extends string>(rules: [Name, RegExp][], text: string): Name | undefined =>
  rules.find(([, pattern]) => pattern.test(text))?.[0]
