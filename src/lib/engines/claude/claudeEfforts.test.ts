import { expect, test } from 'vitest'
import { normalizeClaudeThinkingEffort } from './claudeEfforts'

test.each([
  ['HIGH ', 'high'],
  ['extreme', 'medium'],
  [undefined, 'medium'],
])('the effort "%s" is %s', (asked, effort) => {
  expect(normalizeClaudeThinkingEffort(asked)).toBe(effort)
})
