import { expect, test } from 'vitest'
import * as z from 'zod/mini'
import { answerOrRefuse, checkPayload } from './answers'

test.each([
  [new Error('The disk is full.'), 'The disk is full.'],
  ['Plain words.', 'Plain words.'],
  [new Error(), 'Could not save.'],
  [{ status: 500 }, 'Could not save.'],
])('what is thrown becomes a sentence (%#)', async (thrown, error) => {
  expect(await answerOrRefuse(() => Promise.reject(thrown), 'Could not save.')).toEqual({ ok: false, error })
})

test('only the fields of a fitting payload reach the work', async () => {
  const Size = z.object({ cols: z.int() })
  const resize = (payload: unknown) => answerOrRefuse(() => checkPayload(Size, payload, 'No such size.'))
  expect(await resize({ cols: 80, shell: 'other' })).toEqual({ cols: 80 })
  expect(await resize({ cols: '80' })).toEqual({ ok: false, error: 'No such size.' })
})
