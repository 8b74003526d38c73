import { expect, test } from 'vitest'
import { normalizeApiError, retryAfterMs } from './backendError'

test.each([
  ['a sentence', '{"detail":"No such team"}', 'No such team'],
  ['the sentence for the person', '{"detail":{"error":"limit","user_message":"Wait a day."}}', 'Wait a day.'],
  ['only a code', '{"error":{"error":"limit"}}', 'limit'],
  ['a list of faults', '{"detail":[{"loc":"name"}]}', '[{"loc":"name"}]'],
  ['an error page', '<html>Bad gateway</html>', '<html>Bad gateway</html>'],
  ['nothing', '', 'HTTP 502'],
])("a refusal keeps the server's wording: %s", (_, body, message) => {
  expect(normalizeApiError(502, body)).toMatchObject({ message, statusCode: 502 })
})

test.each([
  ['120', 120_000],
  ['Thu, 01 Jan 1970 00:00:20 GMT', 10_000],
  ['Thu, 01 Jan 1970 00:00:05 GMT', 0],
  ['soon', undefined],
])('a server that asks to come back at "%s" means in %s ms', (header, wait) => {
  expect(retryAfterMs(header, 10_000)).toBe(wait)
})
