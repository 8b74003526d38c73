/** The teammate that runs on this computer, without any network call. */
import type { Result } from './result'

export interface HomePlayerStatus {
  state: 'unsigned' | 'downloading' | 'ready' | 'unsupported'
  model?: string
  modelLabel?: string
  /** Bytes, as `done`. */
  total?: number
  done?: number
  stage?: 'runtime' | 'model' | 'verifying' | 'checking'
  /** Within the stage `runtime`: which of how many. */
  step?: number
  steps?: number
  cancelling?: boolean
  cancelled?: boolean
  failed?: boolean
  reason?:
    | 'uv-missing'
    | 'uv-too-old'
    | 'uv-download'
    | 'busy'
    | 'timeout'
    | 'stalled'
    | 'load-check'
    | 'failed'
    | (string & {})
  /** It works, but what it runs on has a newer version; setting it up again renews it. */
  refresh?: boolean
  refreshing?: boolean
  /** Answers that it has finished. */
  jobs?: number
  /** No way in which it thinks needs the network. */
  offline?: boolean
  /** Why it can't be set up here. */
  installBlocked?: string
}

/** Whether this computer can run the model. */
export interface LocalModelFit {
  compatible: boolean
  reasons: { code: string; message: string }[]
  warnings: string[]
  hardware: {
    platform?: string
    arch?: string
    chip: string
    totalMemoryBytes: number | null
    freeDiskBytes: number | null
    /** The folder that was looked at. */
    storagePath?: string
  }
  models: {
    id: string
    name: string
    license: string
    modelCardUrl: string
    downloadBytes: number
    weightsPinned: boolean
    [detail: string]: unknown
  }[]
}

/** A private idea, drawn as a card. */
export interface MindIdea {
  id: string
  at: number
  /** In the person's own words. */
  said: string
  sentence: string
  shape: 'flow' | 'loop' | 'contrast' | 'stack' | 'target' | 'tree'
  labels: string[]
  svg: string
  /** That the person keeps it, from 0 to 1. */
  confidence: number
  thinking: {
    move:
      | 'wish'
      | 'analogy'
      | 'reframe'
      | 'inversion'
      | 'first-principles'
      | 'constraint'
      | 'question'
      | 'plan'
    note: string
    /** Earlier cards with the same idea. */
    links: string[]
  }
}

export type MindResult = Result<{
  cards?: MindIdea[]
  card?: MindIdea
  vote?: { id: string; vote: 'keep' | 'pass'; at: number; confidence: number }
  answer?: string
}>
