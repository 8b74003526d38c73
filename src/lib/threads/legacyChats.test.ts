import { expect, test, vi } from 'vitest'
import { DEFAULT_BACKEND_URL } from '../application/settings'
import { canUseLegacyChats } from './legacyChats'

const ann = { authToken: 'token', userId: 'ann', backendUrl: DEFAULT_BACKEND_URL }

test.each([
  ['an approved account that the backend confirms', {}, 'ann', true, 1],
  ['the token of another account', {}, 'ben', false, 1],
  ['a backend that fails', {}, undefined, false, 1],
  ['an account that is not approved', { userId: 'ben' }, 'ben', false, 0],
  ['another backend', { backendUrl: 'http://127.0.0.1:1' }, 'ann', false, 0],
  ['an expired sign-in', { signInExpired: true }, 'ann', false, 0],
])('%s', async (_, changes, id, may, reads) => {
  const read = vi.fn(async () => (id ? { id } : Promise.reject(new Error('down'))))
  expect(await canUseLegacyChats({ ...ann, ...changes }, read, new Set(['ann']))).toBe(may)
  expect(read).toHaveBeenCalledTimes(reads)
})
