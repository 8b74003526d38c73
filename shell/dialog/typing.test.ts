import { expect, test } from 'vitest'
import { noteTyping, TYPING_PAUSE_MS, typingPaused } from './typing'

test('a question waits for a pause after the last key, not after the first', async () => {
  noteTyping()
  const paused = typingPaused()
  await new Promise(later => setTimeout(later, 50))
  const lastKey = performance.now()
  noteTyping()
  await paused
  expect(performance.now() - lastKey).toBeGreaterThanOrEqual(TYPING_PAUSE_MS)
})
