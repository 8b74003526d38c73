/** A session's settings, read from the options of its start. */

import { HOUR_MS, MINUTE_MS } from '../../base/durations'
import { finiteNumber, listOf, trimmedTextOf } from '../../base/json/fields'
import { clampInteger } from '../../base/text/clampInteger'
import { buildWakeRegex, DEFAULT_WAKE_WORDS } from './answering/wakeWords'
import type { StartOptions } from './contract'
import { type DeepSettings, normalizeDeepEngine, readDeepSettings } from './deep/deepSettings'
import { JUDGE_HOLD_MS, JUDGE_MAX_PER_MIN } from './judge/tier'
import { DEFAULT_MIC } from './listening/microphones'

export interface Settings {
  /** `night` only captures. */
  preset: 'ambient' | 'night'
  /** Nothing leaves the Mac. */
  privateMode: boolean
  mic: string
  wakeWords: string[]
  wakePattern: RegExp
  /** The project that receives heard work; may be empty. */
  projectPath: string
  /** How many of the session's jobs are handed to members. */
  delegateCap: number
  sleepPlaylist: string
  quietAfterMs: number
  fastEngine: 'claude' | 'nuvro' | 'olni'
  deep: DeepSettings
}

const NIGHT_QUIET_DEFAULT_MS = 5 * MINUTE_MS
const NIGHT_QUIET_MIN_MS = 60_000
const NIGHT_QUIET_MAX_MS = 3 * HOUR_MS
const DEFAULT_JOB_DELEGATE_CAP = 3
const LISTEN_CHUNK_MS = 2500

export const DEFAULT_TIMINGS = {
  listenPollMs: 400,
  statusEmitMs: 2000,
  /** Multiplied by the number of the restart. */
  listenerRetryMs: 1000,
  killGraceMs: 3000,
  quitGraceMs: 2000,
  /**
   * The listener's next chunk, its transcription and a margin: after this long without a line, the person has finished.
   */
  collectQuietMs: LISTEN_CHUNK_MS + 1500 + 500,
  collectMaxMs: 9000,
  wakeCooldownMs: 15_000,
  /** The time beyond a text's length after which a voice counts as hung. */
  speechSlackMs: MINUTE_MS,
  judgeMaxPerMin: JUDGE_MAX_PER_MIN,
  judgeHoldMs: JUDGE_HOLD_MS,
  judgeStaleMs: 10_000,
  /** After so long, a verdict and an answer do without a look at the screen. */
  screenLookMs: 2000,
}

/** The last two override a start's options. */
export type Timings = typeof DEFAULT_TIMINGS & { quietAfterMs?: number; deepCadenceMs?: number }

export function readSettings(options: StartOptions, { isClaudeReady = true } = {}): Settings {
  const preset = normalizeAmbientPreset(options.preset)
  const privateMode = options.privateMode === true
  const auto = isClaudeReady && preset !== 'night' ? 'claude' : 'nuvro'
  const wakeWords = wordsOf(options.wakeWords)
  const cap = Number(options.maxDelegatedJobs)
  const quietMs = (finiteNumber(options.quietMinutes) ?? 0) * MINUTE_MS
  return {
    preset,
    privateMode,
    mic: trimmedTextOf(options.mic) || DEFAULT_MIC,
    wakeWords: wakeWords.length > 0 ? wakeWords : DEFAULT_WAKE_WORDS,
    wakePattern: buildWakeRegex(wakeWords),
    projectPath: trimmedTextOf(options.projectPath),
    delegateCap: clampInteger(Number.isInteger(cap) ? cap : Number.NaN, 0, 20, DEFAULT_JOB_DELEGATE_CAP),
    sleepPlaylist: trimmedTextOf(options.sleepPlaylist).slice(0, 200),
    quietAfterMs: clampInteger(
      quietMs > 0 ? quietMs : Number.NaN,
      NIGHT_QUIET_MIN_MS,
      NIGHT_QUIET_MAX_MS,
      NIGHT_QUIET_DEFAULT_MS,
    ),
    fastEngine: privateMode ? 'olni' : (chosenFastEngine(options) ?? auto),
    deep: readDeepSettings(privateMode ? { ...options.deep, engine: 'off' } : options.deep, {
      auto,
      isAllowed: preset !== 'night',
    }),
  }
}

/** Whether the engines of these options depend on a signed-in Claude on this Mac. */
export const asksForLocalClaude = (options: StartOptions): boolean =>
  options.privateMode !== true &&
  normalizeAmbientPreset(options.preset) !== 'night' &&
  (!chosenFastEngine(options) || normalizeDeepEngine(options.deep?.engine) === 'auto')

/** Only an open ambient session judges, looks at the screen and hands on work. */
export const isOpenAmbient = ({ preset, privateMode }: Settings): boolean =>
  preset === 'ambient' && !privateMode

const normalizeAmbientPreset = (preset: unknown) =>
  trimmedTextOf(preset).toLowerCase() === 'night' ? 'night' : 'ambient'

const chosenFastEngine = ({ fastEngine }: StartOptions) =>
  fastEngine === 'claude' || fastEngine === 'nuvro' ? fastEngine : undefined

const wordsOf = (given: unknown): string[] =>
  (typeof given === 'string' ? given.split(/[,\r\n]/) : listOf(given)).map(trimmedTextOf).filter(Boolean)
