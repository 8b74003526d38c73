import { expect, test, vi } from 'vitest'
import type { NightModeStatus } from '../../../types'
import { createBackgroundMicMonitor } from './micMonitor'
import { createSpeechInterruptionDetector } from './speechInterruption'

test.each<[string, { room: number; voice: (ms: number) => number }, number[]]>([
  ['a voice, once for each utterance', { room: 0, voice: () => 0.02 }, [330, 1330]],
  ['a pause begins the hold anew', { room: 0, voice: ms => (ms === 300 ? 0 : 0.02) }, [490, 1330]],
  ['a noisy room takes a louder voice', { room: 0.01, voice: ms => (ms < 1000 ? 0.025 : 0.031) }, [1330]],
])('%s', (_, { room, voice }, firings) => {
  const detect = createSpeechInterruptionDetector()
  for (let frame = 0; frame < 200; frame++) detect(room, { speaking: false }, -1)
  const times = Array.from({ length: 200 }, (_, frame) => frame * 10)
  expect(times.filter(ms => detect(voice(ms), { speaking: true, speechId: ms < 1000 ? 1 : 2 }, ms))).toEqual(
    firings,
  )
})

test('a microphone that comes too late, or is not the chosen one, is not kept open', async () => {
  const track = { stop: vi.fn() }
  const getUserMedia = vi.fn().mockResolvedValue({ getTracks: () => [track] })
  const nightModeInterruption = vi.fn().mockResolvedValue({})
  const { update } = createBackgroundMicMonitor({
    bridge: { nightModeInterruption, nightModeListMics: async () => ({ ok: true, mics: [] }) },
    mediaDevices: { getUserMedia, enumerateDevices: async () => [] },
    AudioContext: vi.fn(),
    meterUrl: '',
  })
  const tell = (status: Partial<NightModeStatus>) => update({ ok: true, state: 'listening', ...status })

  tell({ preset: 'night' })
  tell({ startedAt: '1' })
  tell({ state: 'stopping' })
  await vi.waitFor(() => expect(track.stop).toHaveBeenCalledTimes(1))

  tell({ startedAt: '2', mic: '3' })
  await vi.waitFor(() => expect(nightModeInterruption.mock.calls).toEqual([[{ action: 'unavailable' }]]))
  tell({ startedAt: '2', mic: '3', speaking: true })
  expect([getUserMedia.mock.calls.length, track.stop.mock.calls.length]).toEqual([2, 2])
})

test('the chosen microphone is found by its name, whatever the browser adds to it', async () => {
  const getUserMedia = vi.fn().mockRejectedValue(new Error('In use'))
  getUserMedia.mockResolvedValueOnce({ getTracks: () => [] })
  const labels = ['Desk Microphone 2', 'Desk Microphone (046d:0825)']
  const devices = labels.map(label => ({ kind: 'audioinput', label, deviceId: label }) as MediaDeviceInfo)
  const { update } = createBackgroundMicMonitor({
    bridge: {
      nightModeInterruption: vi.fn().mockResolvedValue({}),
      nightModeListMics: async () => ({ ok: true, mics: [{ index: '1', name: 'Desk Microphone' }] }),
    },
    mediaDevices: { getUserMedia, enumerateDevices: async () => devices },
    AudioContext: vi.fn(),
    meterUrl: '',
  })
  update({ ok: true, state: 'listening', startedAt: '1', mic: '1' })
  const chosen = { audio: expect.objectContaining({ deviceId: { exact: labels[1] } }) }
  await vi.waitFor(() => expect(getUserMedia).toHaveBeenLastCalledWith(chosen))
})
