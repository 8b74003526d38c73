/** The project's home stage and the world of villages. */

/** What the home stage's greeting is made of. */
export interface OrbContext {
  schema: 'tarquen.orb_context.v1' | (string & {})
  /** The numbers behind the greeting; empty if nothing could be read. */
  greeting_facts: {
    threadCount?: number
    warmThreadCount?: number
    reviewCount?: number
    doingCount?: number
    certifiedReviewCount?: number
    stalledDoingCount?: number
    failedCount?: number
    loopCount?: number
    hasNow?: boolean
    hasJournalToday?: boolean
  }
  /** The greeting, line by line. */
  beats: string[]
  /** Best first. */
  suggestions: OrbSuggestion[]
}

/** A next move. */
export interface OrbSuggestion {
  id: string
  label: string
  kind?:
    | 'review'
    | 'resume'
    | 'continue'
    | 'finish'
    | 'unblock'
    | 'digest'
    | 'plan'
    | 'log'
    | 'model_suggested'
    | 'mission'
  reason?: string
  side?: string
  prompt: string
  /** `instant` is answered without an engine, `batch` runs in the background. */
  lane?: 'instant' | 'batch'
  /** Missions: the question on the card; nothing is sent until the person confirms. */
  confirm?: string
  missionLane?: string
}

export interface OrbLoopFeed {
  schema: 'tarquen.orb_loop_feed.v1' | (string & {})
  /** Newest first. */
  rows: OrbLoopFeedRow[]
  /** The loop's brake. Read here, as asking for it separately leaves a receipt, which would fill these rows. */
  paused?: boolean
  ok: boolean
  error?: string
}

export interface OrbLoopFeedRow {
  /** The receipt's file name, like `proof`. */
  id: string
  at: string | null
  actor: string
  saw: string
  did: string
  ok: boolean | null
  proof: string
}

/** A local project. */
export interface WorldVillage {
  id: string
  name: string
  members: number
  /** The members at work right now. */
  working: string[]
  reachable: boolean
}

export interface WorldMember {
  slug: string
  name: string
  role: string
}

export type WorldFeatureFile = 'idea.md' | 'build.md' | 'validate.md'

export interface WorldFeature {
  /** The path of its folder below `nuvro/features/`. */
  key: string
  files: WorldFeatureFile[]
}

/** A stage file of a feature, or of one around it. */
export interface WorldFeatureSection {
  feature: string
  file: WorldFeatureFile
  status: 'read' | 'not-observed' | 'unavailable' | 'omitted'
  text?: string
}

export interface WorldTalkEvent {
  requestId: string
  conversationId?: string
  type: 'init' | 'delta' | 'done' | 'error'
  text?: string
  error?: string
  model?: string
  firstTextMs?: number | null
  auth?: { authMethod: string; apiProvider: string; subscriptionType: string }
  envKeys?: string[]
}

/** A storefront of the public town. */
export interface WorldTownShop {
  slug: string
  name: string
  about: string | null
  /** How many members it has. */
  team: number
  mine: boolean
}

export interface WorldCampaign {
  id: string
  title: string
  state: 'running' | 'needs_you' | 'queued' | 'resting' | 'paused' | 'out_of_budget' | 'done'
  /** Members by their slugs, as `seats` and `inside`. */
  owner: string | null
  seats: string[]
  inside: string[]
  passed: boolean
  reading: number | null
  asks: number
}

export interface WorldReplayRun {
  slug: string
  start: string
  end: string
  goal: string | null
  changed: boolean
  ok: boolean
}

/** A project's tasks as its village shows them. */
export interface WorldWorkProjection {
  schema: 'nuvro.task_projection.v1'
  workspace_root: string
  generated_at: string
  tasks: {
    id: string
    title: string
    status: string
    current_version: number | null
    claimed_by?: string
  }[]
}
