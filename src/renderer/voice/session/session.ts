/** One spoken conversation at a time: it connects, follows what the service says, and shows where things stand. */
import { shallow } from 'zustand/shallow'
import { createStore, type StoreApi } from 'zustand/vanilla'
import { clampInteger } from '../../../lib/base/text/clampInteger'
import {
  buildVoiceSessionConfig,
  CONFIG_OPTIONS,
  hasOtherModelOrVoice,
  isLiveConfig,
  type VoiceConfigOptions,
  type VoiceSessionConfig,
} from './config'
import { type VoiceError, voiceErrorOf } from './connectErrors'
import { buildVoiceTaskResultEvent, CLOSE_UNCONFIRMED, SESSION_CLOSED, type VoiceEvent } from './events'
import { createResponses, type Responses, type ToolCallUpdate } from './responses'
import type { VoiceToolCall } from './tools'
import { RealtimeVoiceTransport, type VoiceAuth, type VoiceTransport } from './transport'

export const CONNECT_LIMIT_MS = 60_000
const RETRY_DELAY_MS = 1500
const TIMED_OUT = 'Voice connection timed out. Check your connection and try again.'

type ToolUse = { callId: string; name: string; args: unknown }

export interface VoiceSessionOptions extends VoiceConfigOptions {
  auth: VoiceAuth
  transportFactory?(): VoiceTransport
  autoConnect?: boolean
  maxToolCallHistory?: number
  /** A realtime model speaks about the results of its calls. The live model always does. */
  postToolResponse?: boolean
  /** Hears every event of the service, and the session's own. */
  onEvent?(event: VoiceEvent): void
  onError?(error: VoiceError): void
  onTrace?(step: 'connect.start' | 'connect.ready' | 'connect.auto_retry'): void
  onToolStart?(call: ToolUse): void
  onToolSuccess?(call: ToolUse & { output: unknown }): void
  onToolError?(call: ToolUse & { error: { message: string } }): void
}

export type VoiceActivity = 'idle' | 'connecting' | 'listening' | 'processing' | 'executing' | 'error'

export interface VoiceSnapshot {
  activity: VoiceActivity
  connected: boolean
  /** The answer that is being spoken. */
  transcript: string
  toolCalls: readonly VoiceToolCall[]
  latestToolCall: VoiceToolCall | null
  sessionConfig: VoiceSessionConfig
}

/** One attempt to connect, and its connection. Events of an earlier one change nothing. */
interface Attempt {
  abort: AbortController
  transport: VoiceTransport
  responses: Responses
}

export class RealtimeVoiceSession {
  private readonly store: StoreApi<VoiceSnapshot>
  private attempt?: Attempt
  private retryTimer?: ReturnType<typeof setTimeout>
  private isDestroyed = false
  private callsSeen = 0

  constructor(private options: VoiceSessionOptions) {
    this.store = createStore<VoiceSnapshot>(() => ({
      activity: 'idle',
      connected: false,
      transcript: '',
      toolCalls: [],
      latestToolCall: null,
      sessionConfig: buildVoiceSessionConfig(options),
    }))
    if (options.autoConnect) void this.connect()
  }

  getSnapshot = (): VoiceSnapshot => this.store.getState()
  subscribe = (listener: (snapshot: VoiceSnapshot) => void): (() => void) => this.store.subscribe(listener)

  configure(options: VoiceSessionOptions): void {
    if (this.isDestroyed) return
    const before = this.options
    const sessionConfig = buildVoiceSessionConfig(options)
    const reconnects =
      this.attempt &&
      (hasOtherModelOrVoice(this.getSnapshot().sessionConfig, sessionConfig) || before.auth !== options.auth)
    if (reconnects) this.disconnect()
    this.options = options
    if (before.maxToolCallHistory !== options.maxToolCallHistory) this.keepCalls(this.getSnapshot().toolCalls)
    if (CONFIG_OPTIONS.some(name => before[name] !== options[name])) {
      this.publish({ sessionConfig })
      this.attempt?.transport.updateSession(sessionConfig)
    }
    if (reconnects || (options.autoConnect && !before.autoConnect)) void this.connect()
  }

  /** Never rejects: a failure goes to `onError`. */
  async connect({ isRetry = false } = {}): Promise<void> {
    if (this.isDestroyed || this.attempt) return
    clearTimeout(this.retryTimer)
    const attempt = this.newAttempt()
    const { abort, transport, responses } = attempt
    const { sessionConfig } = this.getSnapshot()
    const isCurrent = () => this.attempt === attempt
    this.attempt = attempt
    this.publish({ activity: 'connecting', transcript: '', toolCalls: [], latestToolCall: null })
    this.options.onTrace?.('connect.start')
    const limit = setTimeout(() => isCurrent() && this.fail(new Error(TIMED_OUT)), CONNECT_LIMIT_MS)
    try {
      await transport.connect({
        auth: this.options.auth,
        session: sessionConfig,
        audioPlaybackEnabled: sessionConfig.outputMode !== 'tool-only',
        signal: abort.signal,
        onServerEvent: event => {
          // Listeners still need the end of an earlier connection.
          if (isCurrent() || event.type === SESSION_CLOSED || event.type === CLOSE_UNCONFIRMED)
            this.emit(event)
          if (!isCurrent()) return
          if (event.type === SESSION_CLOSED) this.disconnect()
          else responses.handle(event)
        },
        onError: error => isCurrent() && this.fail(error),
      })
      if (!isCurrent()) return
      this.publish({ connected: true, activity: 'listening' })
      this.options.onTrace?.('connect.ready')
      this.emit({ type: 'voice.transport.connected' })
    } catch (error) {
      if (!isCurrent()) return
      if (isRetry || voiceErrorOf(error).code !== 'network_error') return this.fail(error)
      this.disconnect()
      this.retryTimer = setTimeout(() => this.connect({ isRetry: true }), RETRY_DELAY_MS)
      this.options.onTrace?.('connect.auto_retry')
    } finally {
      clearTimeout(limit)
    }
  }

  disconnect(): void {
    this.hangUp('idle')
  }

  destroy(): void {
    this.isDestroyed = true
    this.disconnect()
  }

  /** Push-to-talk: the microphone is heard only while this is on. */
  setCapturing(isOn: boolean): void {
    this.attempt?.transport[isOn ? 'startCapture' : 'stopCapture']()
  }

  /** Has the model say how a task has ended. */
  tellTaskResult(command: string, result: string): void {
    const { sessionConfig } = this.getSnapshot()
    const event = buildVoiceTaskResultEvent(command, result, sessionConfig.model)
    if (!event) return
    this.attempt?.transport.sendClientEvent(event)
    if (!isLiveConfig(sessionConfig)) this.attempt?.responses.requestResponse()
  }

  private newAttempt(): Attempt {
    const transport = this.options.transportFactory?.() ?? new RealtimeVoiceTransport()
    const responses = createResponses({
      transport,
      isCurrent: () => this.attempt?.transport === transport,
      options: () => this.options,
      snapshot: this.getSnapshot,
      publish: change => this.publish(change),
      emit: event => this.emit(event),
      record: call => this.record(call),
      report: (message, { disconnect }) => {
        if (disconnect) return this.fail(new Error(message))
        this.publish({ activity: 'error' })
        this.options.onError?.({ message })
      },
    })
    return { abort: new AbortController(), transport, responses }
  }

  private hangUp(activity: VoiceActivity): void {
    const { attempt } = this
    this.attempt = undefined
    clearTimeout(this.retryTimer)
    attempt?.abort.abort()
    attempt?.transport.disconnect()
    this.publish({ connected: false, activity })
  }

  private fail(error: unknown): void {
    this.hangUp('error')
    this.options.onError?.(voiceErrorOf(error))
  }

  private emit(event: VoiceEvent): void {
    this.options.onEvent?.(event)
  }

  private record(update: ToolCallUpdate): void {
    const { toolCalls } = this.getSnapshot()
    const known = toolCalls.find(({ id }) => id === update.id)
    const now = Date.now()
    const call = { ...(known ?? { sequence: ++this.callsSeen, startedAt: now }), ...update }
    if (call.status !== 'running')
      Object.assign(call, { finishedAt: now, durationMs: Math.max(0, now - call.startedAt) })
    this.keepCalls(known ? toolCalls.map(other => (other === known ? call : other)) : [...toolCalls, call])
  }

  private keepCalls(calls: readonly VoiceToolCall[]): void {
    const toolCalls = calls.slice(-clampInteger(this.options.maxToolCallHistory, 1, 500, 50))
    this.publish({ toolCalls, latestToolCall: toolCalls.at(-1) ?? null })
  }

  private publish(change: Partial<VoiceSnapshot>): void {
    const next = { ...this.getSnapshot(), ...change }
    if (!shallow(next, this.getSnapshot())) this.store.setState(next)
  }
}
