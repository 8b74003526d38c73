import { expect, onTestFinished, test, vi } from 'vitest'
import type { StudioResult } from '../../../types'
import type { StudioRequest } from './askStudio'
import { DEFAULT_PROFILE, storedProfile } from './operator/inspiration'
import { decisionText, operatorInstruction } from './operator/operatorTexts'
import { createLiveSet, pendingTakesOf } from './session/liveSet'
import { EMPTY_DRAWING, type Point, storedDrawing } from './sketch/drawing'
import { createSketch } from './sketch/sketch'
import { encodeWav, renderDrawing, SAMPLE_RATE } from './sketch/synthesiser'
import { editDrawing } from './sketch/wordEdits'

const line = (heightAt: (at: number) => Point, voice = 'warm') => ({
  points: Array.from({ length: 64 }, (_, at) => heightAt(at)),
  voice,
})
const flat = line(() => 0.5)

test.each([
  ['bass', 1, 32.7],
  ['warm', 0.5, 261.6],
  ['glass', 0, 523.3],
])('%s at the height %d sounds at %d Hz, and its rests are silent', (voice, height, hertz) => {
  const samples = renderDrawing(line(at => (at < 32 ? height : null), voice))
  const second = samples.subarray(SAMPLE_RATE * 0.9, SAMPLE_RATE * 1.9)
  const cycles = second.filter((sample, at) => sample >= 0 && second[at - 1]! < 0).length
  expect(Math.abs(cycles - hertz)).toBeLessThan(1.5)
  expect(Math.abs(samples[SAMPLE_RATE * 3]!)).toBeLessThan(1e-6)
})

test('a sound is written as 16 bits, cut at full scale', () => {
  const file = encodeWav(Float32Array.of(0.5, -2))
  expect([...new Int16Array(file.buffer, 44)]).toEqual([16_384, -32_767])
  expect(new Uint32Array(file.buffer, 4, 1)[0]).toBe(40)
})

test.each([
  ['Make it a bit lower, please!', [0.64, 0.64, 0.64]],
  ['higher with more space', [0.36, null, null]],
  ['rising', [0.8, 0.705, 0.2]],
  ['smoother and falling', [0.5, 0.5, 0.5]],
  ['bouncy', [0.5, 0.481, 0.584]],
])('%j changes the line', (words, expected) => {
  const { points } = editDrawing(flat, words)
  expect([points[0], points[10], points[63]]).toEqual(expected)
})

test.each(['lower and higher', 'not lower', 'add reverb', 'make it'])('%j is refused', words => {
  expect(() => editDrawing(flat, words)).toThrow('These local edits cannot handle that request yet.')
})

test('words never replace an instrument or take the last note, and begin an empty drawing', () => {
  expect(editDrawing(flat, 'glass')).toEqual({ ...flat, voice: 'glass' })
  expect(editDrawing({ ...flat, voice: 'serum:a' }, 'glass').voice).toBe('serum:a')
  expect(() =>
    editDrawing(
      line(at => (at === 12 ? 0.5 : null)),
      'space',
    ),
  ).toThrow('already in the gaps')
  expect(editDrawing(EMPTY_DRAWING, 'lower').points[0]).toBe(0.69)
  expect(() => renderDrawing(EMPTY_DRAWING)).toThrow('Draw a line first.')
})

test.each([
  [{ points: flat.points.slice(1) }, EMPTY_DRAWING],
  [line(() => 1.2), EMPTY_DRAWING],
  [{ ...flat, voice: `serum:${'x'.repeat(600)}` }, flat],
  [
    { ...flat, voice: 'ableton:1' },
    { ...flat, voice: 'ableton:1' },
  ],
])('a stored drawing is taken only as far as it is sound (%#)', (stored, expected) => {
  expect(storedDrawing(JSON.stringify({ version: 1, ...stored }))).toEqual(expected)
})

test('an instrument gets an unchanged drawing once, and its take is stopped whichever voice is chosen by then', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const studio = vi.fn(async (_request: StudioRequest) => ({ ok: true, instrumentTakeId: 't1' }))
  const sketch = createSketch(studio, { play: vi.fn(), close() {} })
  sketch.change({ ...flat, voice: 'serum:a:b' })
  await Promise.all([sketch.playOrStop(), sketch.playOrStop()])
  vi.advanceTimersByTime(4000)
  await sketch.playOrStop()
  await sketch.keep()
  sketch.change({ voice: 'warm' })
  await sketch.playOrStop()
  expect(studio.mock.calls.flat()).toMatchObject([
    { op: 'sendInstrument', source: 'serum', soundId: 'a:b' },
    ...['playInstrument', 'playInstrument', 'stopInstrument'].map(op => ({ op, takeId: 't1' })),
  ])
  expect(sketch.state.getState()).toMatchObject({ playing: undefined, message: 'Stop requested in Ableton.' })
})

test('a take waits until it is itself settled', async () => {
  const tracks = [{ name: 'Bass', clips: [{ slot: 2, name: 'Chorus' }] }]
  const answers: Record<string, StudioResult> = {
    inspect: { ok: true, tracks, pendingTakes: [{ id: 'old', label: 'Old' }] },
    variation: { ok: true, takeId: 'new' },
    discard: { ok: true },
  }
  const { state, run } = createLiveSet(async ({ op }) => answers[op] ?? { ok: false })
  for (const op of ['inspect', 'variation', 'discard']) await run({ op, takeId: 'old' })
  await run({ op: 'keep', takeId: 'new' })
  expect(pendingTakesOf(state.getState())).toEqual([{ id: 'new', label: 'Bass · Clip 3' }])
  expect(state.getState()).toMatchObject({ isError: true, isBusy: false })
})

test('the operator is told the taste in the terms of its devices, and only the traits that are on', () => {
  const traits = [
    { id: 'pocket', weight: 140.2 },
    { id: 'space', enabled: false },
    { id: 'grit', enabled: false },
    { id: 'x' },
  ]
  const profile = storedProfile(JSON.stringify({ version: 1, name: ' ', traits }))
  const text = (swing: number) =>
    operatorInstruction({
      steps: ['C1'],
      taste: { dirt: 100, punch: 100, swing },
      profile,
      instruction: '',
      checkpoint: 'c',
    })
  expect(text(100)).toContain(
    'drive 8.0 dB with Erosion at 12%; amp release 50 ms with about 8.0 dB kick ducking; 1/16 groove amount 80% with timing random no higher than 12%.',
  )
  expect(text(0)).toContain('groove amount 0%')
  expect(decisionText('Keep B', 'c', profile)).toContain(
    '"Untitled inspiration" with active traits pocket:100.',
  )
  expect(storedProfile('{"version":2}')).toBe(DEFAULT_PROFILE)
})
