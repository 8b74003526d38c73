import type { AppExperience } from './appBlocks'
import type { Outcome, Result } from './result'

/** One app of the Apps grid. */
export interface AppDescriptor {
  slug: string
  name: string
  description: string
  icon: string | null
  accent: string | null
  /** `local`: an app that only stores entries. */
  render: 'local' | 'none' | (string & {})
  surfaces: string[]
  capabilities: string[]
  profile: string | null
  connector: string | null
  /** The built-in view that shows the app. */
  native: string | null
  stage?: 'stable' | 'experimental'
  instructions: string
  metered?: boolean
  /** Credits for each action. */
  pricing?: Record<string, number> | null
}

/** An app's screen, and where its data came from. */
export type AppScreenAnswer = Result<{
  experience: AppExperience | null
  connector?: string
  connected?: boolean
  source?:
    | 'local-crm'
    | 'local-crm-fallback'
    | 'aeo-audit'
    | 'aeo-seed'
    | 'security-audit'
    | 'security-seed'
    | 'doc'
  repo?: string
  empty?: boolean
}>

/** The fields of a local app's entries. */
export interface LocalAppSchema {
  version: 1
  purpose: 'reading-list' | 'notes' | 'ideas' | 'collection'
  title: string
  fields: {
    name: string
    label: string
    kind: 'text' | 'textarea' | 'select'
    options?: string[]
    required?: boolean
  }[]
}

export interface LocalAppRow {
  id: string
  values: Record<string, string>
  archived?: boolean
  read?: boolean
}

/** The music studio. */
export type StudioResult = Result<{
  connected?: boolean
  message?: string
  instrumentTakeId?: string
  instruments?: { source: 'serum' | 'ableton'; id: string; name: string }[]
  takeId?: string
  pendingTakes?: { id: string; label: string }[]
  trackName?: string
  sounds?: { id: string; name: string; description: string; trackName: string; available: boolean }[]
  /** Slots count from 0. */
  tracks?: { name: string; clips: { slot: number; name: string }[] }[]
}>

export type Divuved99Kind = 'focus' | 'meditate'

export interface Divuved99Totals {
  /** Finished sessions, like `meditate`. */
  focus: number
  meditate: number
  minutes: number
}

export interface Divuved99Health {
  sleep_min?: number
  steps?: number
  workout_min?: number
  mindful_min?: number
}

export interface Divuved99Day extends Divuved99Totals {
  date: string
  health?: Divuved99Health
}

export interface Divuved99State {
  /** The main process's clock. */
  now: number
  today: Divuved99Totals
  health: Divuved99Health | null
  last: { kind: Divuved99Kind; minutes: number } | null
  current: {
    id: string
    kind: Divuved99Kind
    minutes: number
    remainingMs: number
    paused: boolean
  } | null
}

export type Divuved99Request =
  | { op: 'state' | 'week' | 'pause' | 'resume' | 'sync' }
  | { op: 'start'; kind: Divuved99Kind; minutes: number }
  | { op: 'stop'; note?: string }

export type Divuved99Result = Outcome<{
  state: Divuved99State
  /** Oldest first, ending today. */
  week: Divuved99Day[]
  sync: { enabled: boolean; running: boolean; message: string }
}>
