import { expect, test } from 'vitest'
import { isTrainingEligibleReceipt } from './trainingReceipt'

const good = { success: true, prompt: 'Fix it', final: 'Fixed.' }

test.each([
  [{}, true],
  [{ score: 100, score_details: { failures: [] } }, true],
  [{ score: 99 }, false],
  [{ success: 'yes' }, false],
  [{ prompt: ' ' }, false],
  [{ score_details: { failures: ['late'] } }, false],
  [{ final: 'MAX TURNS REACHED' }, false],
])('a good receipt with %j serves as an example: %s', (change, eligible) => {
  expect(isTrainingEligibleReceipt({ ...good, ...change })).toBe(eligible)
})
