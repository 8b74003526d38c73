import { expect, test } from 'vitest'
import { plainEngineTurnError } from './engineTurnError'

const limit = 'because the usage limit was reached. Wait for it to reset, or pick another model.'

test.each([
  [
    'spawn codex ENOENT (401)',
    'codex',
    'not_installed',
    'Codex could not finish. Install Codex in Settings, Local AI.',
  ],
  [
    '\x1b[31mPlease log\n in',
    'grok',
    'not_signed_in',
    'Grok could not finish. Sign in to Grok again in a terminal.',
  ],
  ['429 Too Many Requests', 'claude', 'usage_limit', `Claude could not finish ${limit}`],
  [
    "You've hit your 5-hour limit · resets 5:54am (UTC)",
    'claude',
    'usage_limit',
    `Claude could not finish ${limit}`,
  ],
  [
    "You're out of extra usage · resets 6am (UTC)",
    'claude',
    'usage_limit',
    `Claude could not finish ${limit}`,
  ],
  ['request timed out', 'new-engine', 'timed_out', 'The engine took too long to answer. Try again.'],
  [
    "API Error: Can't reach the API server — check your internet or DNS (EAI_AGAIN)",
    'claude',
    'other',
    'Claude could not reach its service. Check your connection, then try again.',
  ],
  [
    'stream disconnected before completion: error sending request',
    'codex',
    'other',
    'Codex could not reach its service. Check your connection, then try again.',
  ],
  ['old blogins', 'devin', 'other', 'Devin could not finish. Try again, or pick another model.'],
  [null, 'x', 'other', 'The engine could not finish. Try again, or pick another model.'],
])('%s of %s is %s', (raw, engine, code, line) => {
  expect(plainEngineTurnError(raw, engine)).toEqual({ code, line })
})
