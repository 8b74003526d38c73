/**
 * Lets the person cut an answer short by talking over it. The listener is deaf while the application speaks, so the
 * window opens the same microphone, with echo cancellation, and measures how loud it is.
 */
import type { Bridge } from '../../../../bridge/page'
import type { NightModeStatus } from '../../../types'
import { createSpeechInterruptionDetector } from './speechInterruption'

const VOICE = { echoCancellation: true, noiseSuppression: true, autoGainControl: false }

export interface MicMonitorNeeds {
  bridge: Pick<Bridge, 'nightModeInterruption' | 'nightModeListMics'>
  mediaDevices: Pick<MediaDevices, 'getUserMedia' | 'enumerateDevices'>
  AudioContext: typeof AudioContext
  /** The address of the module `ambientVoiceWorklet`. */
  meterUrl: string
  now?: () => number
}

export function createBackgroundMicMonitor(needs: MicMonitorNeeds) {
  const { bridge, mediaDevices, now = () => performance.now() } = needs
  const isInterrupting = createSpeechInterruptionDetector()
  let latest: NightModeStatus
  let sessionKey = ''
  /** Aborting it closes all that the latest opening has opened. */
  let opening: AbortController | undefined
  const stop = () => opening?.abort()

  /** If this fails, the person can still wait for the answer's end. */
  const report = (news: Parameters<Bridge['nightModeInterruption']>[0]) =>
    bridge.nightModeInterruption(news).catch(() => {})

  async function capture(audio: MediaTrackConstraints, signal: AbortSignal): Promise<MediaStream> {
    signal.throwIfAborted()
    const stream = await mediaDevices.getUserMedia({ audio })
    if (signal.aborted) release(stream)
    signal.throwIfAborted()
    signal.addEventListener('abort', () => release(stream))
    return stream
  }

  async function openMicrophone(mic: string | undefined, signal: AbortSignal): Promise<MediaStream> {
    // Devices have names only once one of them is open.
    const first = await capture(VOICE, signal)
    if (!mic || mic === 'default') return first
    const { mics = [] } = await bridge.nightModeListMics()
    const name = mics.find(({ index }) => index === mic)?.name ?? mic
    const devices = await mediaDevices.enumerateDevices()
    // The browser adds the connection, as in "Desk Microphone (Built-in)".
    const isWanted = (label: string) => label === name || label.startsWith(`${name} (`)
    const device = devices.find(({ kind, label }) => kind === 'audioinput' && isWanted(label))
    if (!device) throw new Error('Selected microphone unavailable')
    release(first)
    return capture({ ...VOICE, deviceId: { exact: device.deviceId } }, signal)
  }

  async function open(mic: string | undefined, signal: AbortSignal): Promise<void> {
    const stream = await openMicrophone(mic, signal)
    signal.throwIfAborted()
    const context = new needs.AudioContext()
    signal.addEventListener('abort', () => context.close().catch(() => {}))
    await context.audioWorklet.addModule(needs.meterUrl)
    signal.throwIfAborted()
    const meter = new AudioWorkletNode(context, 'ambient-voice-meter')
    signal.addEventListener('abort', () => meter.port.close())
    meter.port.onmessage = ({ data: loudness }) => {
      if (!signal.aborted && isInterrupting(loudness, latest, now()))
        void report({ speechId: latest.speechId })
    }
    // The meter's output is silence, but without a destination it wouldn't run.
    context.createMediaStreamSource(stream).connect(meter).connect(context.destination)
    await context.resume()
    signal.throwIfAborted()
    await bridge.nightModeInterruption({ action: 'ready' })
  }

  function update(status: NightModeStatus): void {
    latest = status
    const { state, preset, startedAt, mic } = status
    const key = state === 'listening' && preset !== 'night' ? `${startedAt}:${mic}` : ''
    if (key === sessionKey) return
    sessionKey = key
    stop()
    if (!key) return
    opening = new AbortController()
    const { signal } = opening
    open(mic, signal).catch(() => {
      if (signal.aborted) return
      stop()
      void report({ action: 'unavailable' })
    })
  }

  return { update, stop }
}

function release(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop()
}
