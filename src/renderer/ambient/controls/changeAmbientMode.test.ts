import { expect, test, vi } from 'vitest'
import { changeAmbientMode } from './changeAmbientMode'

test.each([
  [{ ok: true, state: 'stopping' }, 'Ambient mode is still stopping. Try again shortly.'],
  [{ ok: true, state: 'idle', error: 'The disk is full.' }, 'The disk is full.'],
  [undefined, 'Could not stop ambient mode.'],
])('no start follows the stop %j, and no second change runs beside it', async (answer, words) => {
  const bridge = { nightModeStop: vi.fn().mockResolvedValue(answer), nightModeStart: vi.fn() }
  const change = () =>
    changeAmbientMode(bridge, { stop: true, start: true, prefs: {} }, () => {}).catch(
      ({ message }) => message,
    )
  expect(await Promise.all([change(), change()])).toEqual([
    words,
    'Ambient mode is changing state. Try again shortly.',
  ])
  expect(bridge.nightModeStart).not.toHaveBeenCalled()
})

test('a stop overtakes the start that is under way', async () => {
  const idle = { ok: true, state: 'idle' } as const
  let endStart = () => {}
  const bridge = {
    nightModeStart: () => new Promise<typeof idle>(resolve => (endStart = () => resolve(idle))),
    nightModeStop: vi.fn(async () => idle),
  }
  const starting = changeAmbientMode(bridge, { stop: false, start: true, prefs: {} }, () => {})
  await changeAmbientMode(bridge, { stop: true, start: false, overtakes: true, prefs: {} }, () => {})
  expect(bridge.nightModeStop).toHaveBeenCalledOnce()
  endStart()
  await starting
})
