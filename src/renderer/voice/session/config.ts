/** What a conversation is set up with, and how that is written for the live model and for the realtime models. */
import { type Fields, textOf } from '../../../lib/base/json/fields'
import { LIVE_MODEL } from '../../../lib/voice/session/models'
import type { VoiceRealtimeModel } from '../../../types'
import type { RealtimeTool, VoiceTool } from './tools'

export interface TurnDetection {
  type: 'semantic_vad' | 'server_vad'
  createResponse?: boolean
  interruptResponse?: boolean
  eagerness?: string
  idleTimeoutMs?: number
  prefixPaddingMs?: number
  silenceDurationMs?: number
  threshold?: number
}

export interface VoiceAudio {
  input?: { format?: Fields; noiseReduction?: Fields; transcription?: Fields; turnDetection?: TurnDetection }
  output?: { format?: Fields; speed?: number; voice?: string }
}

/** Passed to the service unchanged. */
export interface VoiceSessionOverrides {
  audio?: VoiceAudio
  include?: string[]
  maxOutputTokens?: number | 'inf'
  prompt?: Fields
  toolChoice?: string | Fields
  tracing?: string | Fields
  truncation?: string | Fields
}

interface Extras {
  metadata?: Fields
  /** Further fields of the realtime body, and the texts that only the live model gets. */
  raw?: Fields & {
    liveInstructions?: string
    liveIdentity?: string
    livePaceInstruction?: string
    liveContext?: string
  }
}

export interface VoiceSessionConfig extends VoiceSessionOverrides, Extras {
  model: VoiceRealtimeModel
  instructions: string
  tools: RealtimeTool[]
  activationMode: 'push-to-talk' | 'vad'
  outputMode: 'tool-only' | 'audio'
}

export interface VoiceConfigOptions
  extends VoiceSessionOverrides,
    Partial<Pick<VoiceSessionConfig, 'model' | 'instructions' | 'activationMode' | 'outputMode'>> {
  tools?: readonly VoiceTool[]
  /** Options outside `session` win over those of the same name inside. */
  session?: VoiceSessionOverrides & Extras
}

const OVERRIDES = [
  'audio',
  'include',
  'maxOutputTokens',
  'prompt',
  'toolChoice',
  'tracing',
  'truncation',
] as const

/** The options that the configuration is built from. */
export const CONFIG_OPTIONS = [
  ...OVERRIDES,
  ...(['model', 'instructions', 'tools', 'activationMode', 'outputMode', 'session'] as const),
]

export const DEFAULT_VOICE = 'marin'
export const LIVE_INSTRUCTIONS =
  'Keep spoken replies concise and natural. Delegate tasks and requests needing tools or current information. Report only verified results. Let the user pause and interrupt.'

export const isLiveConfig = (config: VoiceSessionConfig | undefined): boolean => config?.model === LIVE_MODEL

export const hasOtherModelOrVoice = (one: VoiceSessionConfig, other: VoiceSessionConfig): boolean =>
  one.model !== other.model || one.audio?.output?.voice !== other.audio?.output?.voice

export const buildVoiceSessionConfig = (options: VoiceConfigOptions): VoiceSessionConfig => ({
  model: options.model ?? LIVE_MODEL,
  instructions: options.instructions ?? 'Use the tools to do what the user asks. Be brief.',
  tools: options.tools?.map(({ realtimeTool }) => realtimeTool) ?? [],
  activationMode: options.activationMode ?? 'push-to-talk',
  outputMode: options.outputMode ?? 'tool-only',
  ...options.session,
  ...Object.fromEntries(
    OVERRIDES.flatMap(name => (options[name] === undefined ? [] : [[name, options[name]]])),
  ),
})

/** The live model only talks. Tasks go to its delegate, which alone sees the tools. */
export const buildLiveSessionBody = ({ instructions, tools, audio, raw }: VoiceSessionConfig): Fields => ({
  model: LIVE_MODEL,
  instructions: raw?.liveInstructions ?? LIVE_INSTRUCTIONS,
  audio: { output: { voice: textOf(audio?.output?.voice) || DEFAULT_VOICE } },
  delegation: {
    type: 'responses',
    responses: {
      model: 'gpt-5.6-luna',
      instructions,
      tools: tools.map(tool => ({ ...tool, strict: false })),
      tool_choice: 'auto',
      parallel_tool_calls: false,
    },
  },
})

/** Fields that are undefined here are left out of the JSON. */
export function buildRealtimeSessionBody(config: VoiceSessionConfig): Fields {
  const { model, instructions, tools, include, metadata, prompt, tracing, truncation } = config
  const { liveInstructions, liveIdentity, livePaceInstruction, liveContext, ...raw } = config.raw ?? {}
  const isToolOnly = config.outputMode === 'tool-only'
  return {
    type: 'realtime',
    model,
    instructions,
    tool_choice: config.toolChoice ?? (isToolOnly && tools.length > 0 ? 'required' : 'auto'),
    tools,
    output_modalities: [isToolOnly ? 'text' : 'audio'],
    audio: buildRealtimeAudioConfig(config),
    include,
    max_response_output_tokens: config.maxOutputTokens,
    metadata,
    prompt,
    tracing,
    truncation,
    ...raw,
  }
}

function buildRealtimeAudioConfig({ audio, activationMode }: VoiceSessionConfig): Fields {
  const { format, noiseReduction, transcription, turnDetection } = audio?.input ?? {}
  return {
    input: {
      format,
      noise_reduction: noiseReduction,
      transcription,
      turn_detection:
        activationMode === 'vad'
          ? buildRealtimeTurnDetection(turnDetection ?? { type: 'semantic_vad' })
          : null,
    },
    output: audio?.output,
  }
}

function buildRealtimeTurnDetection(detection: TurnDetection): Fields {
  const common = {
    create_response: detection.createResponse,
    interrupt_response: detection.interruptResponse,
  }
  if (detection.type === 'semantic_vad')
    return { type: 'semantic_vad', ...common, eagerness: detection.eagerness }
  return {
    type: 'server_vad',
    ...common,
    idle_timeout_ms: detection.idleTimeoutMs,
    prefix_padding_ms: detection.prefixPaddingMs,
    silence_duration_ms: detection.silenceDurationMs,
    threshold: detection.threshold,
  }
}
