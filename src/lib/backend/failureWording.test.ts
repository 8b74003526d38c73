import { expect, test } from 'vitest'
import { friendlyCreditError, friendlyCursorError, friendlyNuvro2Error } from './failureWording'

const daily = { error: 'nuvro2_daily_credit_limit_exceeded' }
const credits = { credits_needed: 5, credits_available: '2' }

test.each<[unknown, string]>([
  [
    { statusCode: 401, code: 'NUVRO2_TOOL_RESULT_DELIVERY_FAILED', message: 'Check the file.' },
    'Check the file.',
  ],
  [{ statusCode: 401, detail: daily }, 'Sign in again to use Nuvro 2.'],
  [{ statusCode: 402, detail: credits }, 'You need 5 credits to use Nuvro 2. You have 2.'],
  [{ detail: daily }, 'Nuvro 2 daily credit limit reached. It resets tomorrow.'],
  [
    { message: 'local_workspace_paths' },
    'Nuvro 2 needs the desktop tool runtime for that. Open a local project in Nuvro Desktop, then try again.',
  ],
  [
    { statusCode: 502, detail: '< !DOCTYPE html>' },
    'Nuvro 2 hit a service gateway page. Sign in again, then retry or switch engines.',
  ],
  [{ code: 'ECONNRESET' }, 'Nuvro 2 connection dropped before the stream started. Retry the turn.'],
  [{ statusCode: 503, message: 'x' }, 'Nuvro 2 hit a service error. Try again in a minute.'],
  [new Error('odd'), 'Nuvro 2 turn failed: odd'],
  [undefined, 'Nuvro 2 turn failed: '],
])('a cloud turn that fails with %j reads: %s', (error, line) => {
  expect(friendlyNuvro2Error(error)).toBe(line)
})

test.each<[unknown, string]>([
  [{ detail: { error: 'Authentication required' } }, 'Sign in again to use Nuvro Code Fast.'],
  [{ detail: daily }, 'Nuvro 2 daily credit limit reached. It resets tomorrow.'],
  [
    { message: 'Missing CURSOR_API_KEY' },
    'Nuvro Code Fast cloud runner is not ready yet. Use Nuvro 2 Pro while it recovers.',
  ],
  [
    'Request timed out',
    'Nuvro Code Fast lost connection mid-turn. Retry — long cloud turns can take up to 3 minutes.',
  ],
  ['odd', 'Nuvro Code Fast error: odd'],
])('a cloud run that fails with %j reads: %s', (error, line) => {
  expect(friendlyCursorError(error)).toBe(line)
})

const outOfCredits = 'Your team is out of credits.'

test.each<[unknown, string]>([
  [{ channel: 'team_owner', message: outOfCredits }, 'Your team is out of credits. Ask the team owner.'],
  [
    { channel: 'team_owner', message: 'Please ask the team owner for more.' },
    'Please ask the team owner for more.',
  ],
  [{ business_id: 'acme', user_message: outOfCredits }, outOfCredits],
  [{ reason: 'company_credits', message: '{"code":1}' }, 'The team is out of credits.'],
  [
    { ...daily, user_message: 'That was the last one today.' },
    'That was the last one today. It resets tomorrow.',
  ],
  [{ ...credits, message: 'Top up to go on.' }, 'Top up to go on.'],
  [' No credits left. ', 'No credits left.'],
  ['insufficient_credits', 'Your credits for Nuvro are used up.'],
  [{ credits_needed: 5, credits_available: null }, 'Your credits for Nuvro are used up.'],
])('a refusal for credits with %j reads: %s', (detail, line) => {
  expect(friendlyCreditError({ statusCode: 402, detail })).toBe(line)
})
