import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { processesOf } from '../../../../test/support/launch'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createAgentAppHands } from './agentAppHands'
import { capDispatchScoutText, dispatchScoutCommandLabel, runDispatchScoutCapture } from './scoutCapture'
import { formatWorkspaceInventory, listWorkspaceInventoryAsync } from './workspaceInventory'

const scout = (script: string, timeoutMs = 10_000) => {
  const cwd = temporaryFolder()
  const env = { PATH: process.env.PATH, HERE: cwd }
  return { cwd, capture: runDispatchScoutCapture('/bin/sh', ['-c', script], { cwd, env, timeoutMs }) }
}

test('a scout answers with what it printed, and never with more than the engine can read', async () => {
  const long = await scout('head -c 20000 /dev/zero | tr "\\0" x; echo why >&2; exit 3').capture
  expect(long).toMatchObject({ ok: false, status: 3, error: 'nuvro scout exited 3', stderr: 'why\n' })
  expect([long.stdout.length, long.stdoutTruncated]).toEqual([12_001, true])
  const { text } = capDispatchScoutText(long.stdout, undefined, undefined, long.stdoutTruncated)
  expect([text.length, text.slice(-35)]).toEqual([12_000, 'x\n[stdout truncated to 12000 chars]'])
  expect(await scout('echo fine').capture).toMatchObject({ ok: true, status: 0, stdout: 'fine\n', error: '' })
  const missing = runDispatchScoutCapture('/no/such/scout', [], { cwd: '/', env: {}, timeoutMs: 1000 })
  expect(await missing).toMatchObject({ ok: false, status: null, error: expect.stringContaining('ENOENT') })
})

test('a scout that takes too long ends with everything that it started', async () => {
  const { cwd, capture } = scout('sleep 60 & sleep 60', 300)
  expect(await capture).toMatchObject({
    ok: false,
    status: null,
    signal: 'SIGKILL',
    timedOut: true,
    error: 'scout timed out; try search',
  })
  await vi.waitFor(() => expect(processesOf(cwd)).toEqual([]))
})

test('a command is shown as a person would write it', () => {
  const args = ['scout', '--dir', '/work/shop', 'where is the "till"?']
  const written = 'scout --dir /work/shop "where is the \\"till\\"?"'
  expect(dispatchScoutCommandLabel('/bin/nuvro', args)).toBe(`/bin/nuvro ${written}`)
  expect(dispatchScoutCommandLabel('/lib/nuvro.js', args)).toBe(`node /lib/nuvro.js ${written}`)
})

test('a folder is listed three levels deep, and its beginning is told', async () => {
  const folder = join(temporaryFolder(), 'shop')
  for (const path of ['b.md', 'A.md', 'src/z.ts', 'src/lib/deep/unseen.ts', '.git/x', 'src/node_modules/x']) {
    mkdirSync(dirname(join(folder, path)), { recursive: true })
    writeFileSync(join(folder, path), '')
  }
  const rows = await listWorkspaceInventoryAsync(folder)
  expect(rows).toEqual([
    'file A.md',
    'file b.md',
    'dir src/',
    'dir src/lib/',
    'dir src/lib/deep/',
    'file src/z.ts',
  ])
  expect(
    formatWorkspaceInventory(folder, rows),
  ).toBe(`I can see 3 files and 3 folders under \`shop\` (excluding \`.git\` and \`node_modules\`).

Root files:
- \`A.md\`
- \`b.md\`

Folders:
- \`src/\`

Source:
- \`src/z.ts\``)
  expect(await listWorkspaceInventoryAsync(folder, 2)).toEqual([
    'file A.md',
    'file b.md',
    'info truncated at 2 entries',
  ])
  expect(await listWorkspaceInventoryAsync('/no/such/folder')).toEqual([])
})

function appHands() {
  const googleApiJson = vi.fn(async () => ({ draft_id: 'd1', message_id: 'm1' }) as unknown)
  const createDesktopCalendarEvent = vi.fn(async () => ({ ok: true }))
  const runAgentAppHands = createAgentAppHands({
    googleSessionGuard: { run: (_context, work) => work() },
    createDesktopCalendarEvent,
    getConfigPayloadAsync: async () => ({ authToken: 'token', backendUrl: 'http://backend' }) as never,
    googleApiJson,
  })
  return { runAgentAppHands, googleApiJson, createDesktopCalendarEvent }
}

const draft = { to: ' ada@example.com ', subject: 'Re: till', body: 'Yes.' }

test('an engine saves drafts and adds events, and sends nothing', async () => {
  const { runAgentAppHands, googleApiJson, createDesktopCalendarEvent } = appHands()
  const google = { ok: true, businessId: 'acme' }
  const more = { account_id: 'default', thread_id: 'th-1', send: true }
  expect(await runAgentAppHands('gmail_draft', { ...draft, ...more }, google)).toEqual({
    ok: true,
    draft_id: 'd1',
    message_id: 'm1',
    status: 'drafted',
    sent: false,
    requires_send_approval: true,
  })
  expect(googleApiJson).toHaveBeenCalledWith('http://backend', '/api/integrations/gmail/drafts', {
    method: 'POST',
    token: 'token',
    body: { ...draft, to: 'ada@example.com', account_id: 'default', thread_id: 'th-1' },
    businessId: 'acme',
    timeoutMs: 10_000,
  })
  await runAgentAppHands('calendar_add', { title: 'Lunch' }, google)
  expect(createDesktopCalendarEvent).toHaveBeenCalledWith({ title: 'Lunch', businessId: 'acme' })
  googleApiJson.mockResolvedValue({})
  expect(await runAgentAppHands('gmail_draft', draft)).toEqual({
    ok: false,
    error: 'Gmail did not confirm a saved draft. Check Drafts before trying again.',
  })
})

test.each([
  ['gmail_send', draft, 'Unsupported app action. Sending requires explicit user approval.'],
  ['gmail_draft', { ...draft, to: 'ada@example.com\nBcc: all' }, 'A valid recipient is required.'],
  ['gmail_draft', { ...draft, subject: ' ' }, 'A valid subject is required.'],
  ['gmail_draft', { ...draft, body: 5 }, 'A reply body of up to 100,000 characters is required.'],
  ['gmail_draft', { ...draft, accountId: 'Work!' }, 'A valid Gmail account is required.'],
  ['gmail_draft', { ...draft, reply_to_message_id: '../x' }, 'A valid reply_to_message_id is required.'],
])('%s is refused for %o', async (operation, args, error) => {
  const { runAgentAppHands, googleApiJson } = appHands()
  expect(await runAgentAppHands(operation, args)).toEqual({ ok: false, error })
  expect(googleApiJson).not.toHaveBeenCalled()
})
