/** One connection: the microphone, the peer, the data channel and the element that plays the other side. */
import type { Bridge } from '../../../../bridge/page'
import { recordOf, textOf } from '../../../lib/base/json/fields'
import { isRecord, jsonOf } from '../../../lib/base/json/json'
import {
  buildLiveSessionBody,
  buildRealtimeSessionBody,
  hasOtherModelOrVoice,
  isLiveConfig,
  type VoiceSessionConfig,
} from './config'
import { CLOSE_UNCONFIRMED, SESSION_CLOSED, TRANSPORT_DISCONNECTED, type VoiceEvent } from './events'
import { unlessAborted, waitForDataChannelOpen, waitForIceGathering } from './waits'

const CLOSE_WAIT_MS = 3000

/** The main process exchanges the offer: a page holds no secret. */
export type VoiceAuth = Pick<Bridge, 'createVoiceSession'>

export interface Connection {
  auth: VoiceAuth
  session: VoiceSessionConfig
  audioPlaybackEnabled: boolean
  signal: AbortSignal
  onServerEvent(event: VoiceEvent): void
  onError(error: Error): void
}

export type VoiceTransport = Pick<
  RealtimeVoiceTransport,
  | 'connect'
  | 'disconnect'
  | 'updateSession'
  | 'startCapture'
  | 'stopCapture'
  | 'sendFunctionResult'
  | 'requestResponse'
  | 'sendClientEvent'
>

interface TransportState {
  session?: VoiceSessionConfig
  listeners?: Pick<Connection, 'onServerEvent' | 'onError'>
  localTrack?: MediaStreamTrack
  peerConnection?: RTCPeerConnection
  dataChannel?: RTCDataChannel
  audioElement?: HTMLAudioElement
  isCapturing?: boolean
  liveStarted?: boolean
  /** Runs while the service is given time to acknowledge the end. */
  closeTimer?: ReturnType<typeof setTimeout>
}

export class RealtimeVoiceTransport {
  private state: TransportState = {}
  private readonly closed = new AbortController()

  /** Resolves when the connection can be used. After a rejection the caller disconnects. */
  async connect({
    auth,
    session,
    audioPlaybackEnabled,
    signal: given,
    ...listeners
  }: Connection): Promise<void> {
    const signal = AbortSignal.any([given, this.closed.signal])
    const wait = <Value>(work: Promise<Value>) => unlessAborted(work, signal)
    const state: TransportState = { session, listeners }
    this.state = state

    await wait(this.openMicrophone(signal))
    const peer = new RTCPeerConnection()
    const channel = peer.createDataChannel('oai-events')
    const audio = Object.assign(new Audio(), { autoplay: true })
    Object.assign(state, { peerConnection: peer, dataChannel: channel, audioElement: audio })
    this.setAudioPlaybackEnabled(audioPlaybackEnabled)
    peer.addTrack(state.localTrack!)
    peer.ontrack = ({ track }) => {
      audio.srcObject = new MediaStream([track])
    }
    const liveStart = new Promise<void>(started => {
      channel.onmessage = ({ data }) => this.receive(jsonOf(textOf(data)), started)
    })

    await wait(peer.setLocalDescription())
    await waitForIceGathering(peer, signal)
    const body = this.isLive ? buildLiveSessionBody(session) : buildRealtimeSessionBody(session)
    const answer = await wait(auth.createVoiceSession({ sdp: peer.localDescription!.sdp, session: body }))
    const sdp = this.isLive ? textOf(recordOf(recordOf(jsonOf(answer)).transport).sdp) : answer
    if (!sdp.startsWith('v=')) throw new Error('The voice service gave no answer that can be used.')
    await wait(peer.setRemoteDescription({ type: 'answer', sdp }))
    await waitForDataChannelOpen(channel, peer, signal)

    channel.onclose = () => this.handleRuntimeFailure('The WebRTC session was closed by the other side.')
    // A peer that is only `disconnected` often comes back.
    peer.onconnectionstatechange = () => {
      if (peer.connectionState === 'failed')
        this.handleRuntimeFailure('The WebRTC session lost its connection.')
    }
    state.localTrack!.onended = () => this.handleRuntimeFailure('The microphone was disconnected.')
    if (this.isLive) await wait(liveStart)
  }

  /** A live session bills until the service has closed it, so this asks for that and waits. */
  disconnect() {
    const { state } = this
    if (!state.liveStarted || state.dataChannel?.readyState !== 'open' || state.closeTimer)
      return this.closeNow()
    state.localTrack?.stop()
    this.setAudioPlaybackEnabled(false)
    state.closeTimer = setTimeout(() => this.closeWith({ type: CLOSE_UNCONFIRMED }), CLOSE_WAIT_MS)
    this.sendClientEvent({ type: 'session.close' })
  }

  updateSession(next: VoiceSessionConfig) {
    const before = this.state.session
    this.state.session = next
    if (!before || this.state.dataChannel?.readyState !== 'open') return
    if (!isLiveConfig(before)) {
      this.sendClientEvent({ type: 'session.update', session: buildRealtimeSessionBody(next) })
      return this.applyTrackMode()
    }
    if (hasOtherModelOrVoice(before, next))
      return this.state.listeners?.onError(new Error('Reconnect voice to change the model or voice.'))
    const appends = {
      liveIdentity: { type: 'session.instructions.append', event_id: crypto.randomUUID() },
      livePaceInstruction: { type: 'session.instructions.append' },
      liveContext: { type: 'session.thinking.append' },
    }
    for (const [name, event] of Object.entries(appends)) {
      const content = next.raw?.[name]
      if (typeof content === 'string' && content !== before.raw?.[name])
        this.sendClientEvent({ ...event, delegation_id: null, content })
    }
  }

  startCapture(): void {
    if (this.state.session?.activationMode !== 'push-to-talk') return
    if (!this.isLive) this.sendClientEvent({ type: 'input_audio_buffer.clear' })
    this.state.isCapturing = true
    this.applyTrackMode()
  }

  stopCapture(): void {
    if (this.state.session?.activationMode !== 'push-to-talk' || !this.state.isCapturing) return
    this.state.isCapturing = false
    this.applyTrackMode()
    if (this.isLive) return
    this.sendClientEvent({ type: 'input_audio_buffer.commit' })
    this.requestResponse()
  }

  sendFunctionResult(callId: string, output: unknown): void {
    this.sendClientEvent({
      type: this.isLive ? 'response.item.create' : 'conversation.item.create',
      item: { type: 'function_call_output', call_id: callId, output: JSON.stringify(output ?? null) },
    })
  }

  requestResponse(): void {
    this.sendClientEvent({ type: 'response.create' })
  }

  /** Dropped while the channel isn't open. */
  sendClientEvent(event: VoiceEvent): void {
    const { dataChannel } = this.state
    if (dataChannel?.readyState === 'open') dataChannel.send(JSON.stringify(event))
  }

  private get isLive(): boolean {
    return isLiveConfig(this.state.session)
  }

  private async openMicrophone(signal: AbortSignal): Promise<void> {
    if (!navigator.mediaDevices) throw new Error('Voice needs mediaDevices and RTCPeerConnection support.')
    const stream = await navigator.mediaDevices.getUserMedia({
      audio: { echoCancellation: true, noiseSuppression: true, autoGainControl: true },
    })
    const [track] = stream.getAudioTracks()
    // The person may allow the microphone long after they have cancelled.
    if (signal.aborted) return track?.stop()
    this.state.localTrack = track
    this.applyTrackMode()
  }

  private applyTrackMode(): void {
    const { localTrack, session, isCapturing = false } = this.state
    if (localTrack) localTrack.enabled = session?.activationMode === 'vad' || isCapturing
  }

  private setAudioPlaybackEnabled(isEnabled: boolean): void {
    if (this.state.audioElement) this.state.audioElement.muted = !isEnabled
  }

  private receive(event: unknown, started: () => void) {
    if (!isRecord(event)) return
    if (event.type === SESSION_CLOSED) return this.closeWith(event)
    if (event.type === 'session.started' && this.isLive) {
      this.state.liveStarted = true
      started()
    }
    this.state.listeners?.onServerEvent(event)
  }

  private handleRuntimeFailure(message: string): void {
    const { listeners, closeTimer } = this.state
    if (closeTimer) return
    this.closeWith({ type: TRANSPORT_DISCONNECTED })
    listeners?.onError(new Error(message))
  }

  /** Closes first, so that a listener that disconnects finds nothing left to end. */
  private closeWith(event: VoiceEvent): void {
    const { listeners } = this.state
    this.closeNow()
    listeners?.onServerEvent(event)
  }

  private closeNow(): void {
    const { closeTimer, localTrack, dataChannel, peerConnection, audioElement } = this.state
    this.state = {}
    this.closed.abort()
    clearTimeout(closeTimer)
    localTrack?.stop()
    dataChannel?.close()
    peerConnection?.close()
    if (audioElement) audioElement.srcObject = null
  }
}
