import { expect, test } from 'vitest'
import { type PrivacySettingsAction, privacySettingsOpenReducer, readyToOpen } from './privacySettingsOpen'

test('a failure is shown until the next attempt, which a late answer leaves alone', () => {
  const steps: [PrivacySettingsAction, string][] = [
    [{ type: 'start', attempt: 1 }, 'opening '],
    [{ type: 'error', attempt: 1, message: 'No' }, 'opening No'],
    [{ type: 'finish', attempt: 1 }, 'failed No'],
    [{ type: 'start', attempt: 2 }, 'opening '],
    [{ type: 'error', attempt: 1, message: 'Late' }, 'opening '],
    [{ type: 'finish', attempt: 1 }, 'opening '],
    [{ type: 'finish', attempt: 2 }, 'ready '],
  ]
  let state = readyToOpen
  for (const [action, expected] of steps) {
    state = privacySettingsOpenReducer(state, action)
    expect(`${state.kind} ${state.message}`).toBe(expected)
  }
})
