import { expect, test } from 'vitest'
import { allowLine } from './contentPolicy'

const line = 'ws://127.0.0.1:1234'

test.each([
  ["default-src 'self'; connect-src 'self' https:", `default-src 'self'; connect-src 'self' https: ${line}`],
  ["connect-src 'none'; img-src data:", `connect-src ${line}; img-src data:`],
  ["default-src 'self'", `default-src 'self'; connect-src 'self' ${line}`],
  ['img-src data:', 'img-src data:'],
])('a page under the policy "%s" reaches the main process', (policy, extended) => {
  const headers = { 'content-security-policy': [policy], 'Content-Type': ['text/html'] }
  expect(allowLine(headers, line)).toEqual({ ...headers, 'content-security-policy': [extended] })
})
