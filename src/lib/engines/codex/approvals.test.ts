import { expect, test } from 'vitest'
import { fakeWindow } from '../../../../test/support/fakeWindow'
import type { CodexApprovalPayload } from '../../../types'
import { createCodexApprovals } from './approvals'
import type { CodexItem } from './protocol'

const COMMAND = 'item/commandExecution/requestApproval'
const FILES = 'item/fileChange/requestApproval'

function approvalsOfShop() {
  const { webContents: page } = fakeWindow()
  const answers: Record<string, unknown>[] = []
  const packets: CodexApprovalPayload[] = []
  const approvals = createCodexApprovals({
    cwd: '/shop',
    turnOf: thread => (thread === 'lead' ? { page, requestId: 'r1', threadId: 't1' } : null),
    write: message => answers.push(message as Record<string, unknown>),
    publish: (_page, packet) => packets.push(packet),
  })
  let questions = 0
  return {
    ...approvals,
    page,
    answers,
    packets,
    /** What the person is shown of a question. */
    ask(method: string, params: object) {
      approvals.receive({ id: questions++, method, params: { threadId: 'lead', ...params } })
      return packets.at(-1)
    },
    begin: (item: CodexItem) => approvals.receive({ method: 'item/started', params: { item } }),
  }
}

test.each<[string, object, boolean]>([
  ['a command in the folder', { command: 'ls' }, true],
  ['one in a folder below', { command: 'ls', cwd: 'src' }, true],
  ['one beside it', { command: 'ls', cwd: '/shop-secrets' }, false],
  ['one above', { command: 'ls', cwd: '/' }, false],
  ['no command', { command: null }, false],
  ['input for a running program', { command: 'y', kind: 'writeStdin' }, false],
  ['one that wants more rights', { command: 'ls', additionalPermissions: { network: {} } }, false],
  ['one that Codex lets nobody accept', { command: 'ls', availableDecisions: ['decline'] }, false],
])('whether the person may agree to %s', (_, request, canApprove) => {
  const { ask } = approvalsOfShop()
  expect(ask(COMMAND, request)).toMatchObject({ title: 'Review command', canApprove })
})

test('a command is shown in the order in which it runs', () => {
  const { ask } = approvalsOfShop()
  expect(ask(COMMAND, { command: 'rm -r beds # \u202esl' })?.detail).toMatch(/rm -r beds # sl$/)
})

test.each<[string, CodexItem['changes'], object, boolean]>([
  ['changes in the folder', [{ path: 'a.txt', diff: '+a' }], {}, true],
  [
    'one of them outside',
    [
      { path: 'a.txt', diff: '+a' },
      { path: '../b.txt', diff: '+b' },
    ],
    {},
    false,
  ],
  ['a move out of it', [{ path: 'a.txt', diff: '+a', kind: { move_path: '/etc/a' } }], {}, false],
  ['a change that is not shown', [{ path: 'a.txt', diff: '' }], {}, false],
  ['more than the changes', [{ path: 'a.txt', diff: '+a' }], { grantRoot: '/' }, false],
  ['more than anybody reads', [{ path: 'a.txt', diff: '+'.repeat(24_000) }], {}, false],
  ['nothing that could be seen', undefined, {}, false],
])('whether the person may agree to %s', (_, changes, request, canApprove) => {
  const { ask, begin } = approvalsOfShop()
  begin({ id: 'c1', changes })
  expect(ask(FILES, { itemId: 'c1', ...request })).toMatchObject({ title: 'Review file changes', canApprove })
})

test('what cannot be judged can still be declined, once, and by nobody else', () => {
  const { ask, resolve, page, answers, packets } = approvalsOfShop()
  const { id = '' } = ask(FILES, { itemId: 'never begun' }) ?? {}
  expect(resolve(id, 'accept', page).error).toBe('Review this request in the engine terminal.')
  expect(resolve(id, 'decline', fakeWindow().webContents).ok).toBe(false)
  expect(answers).toEqual([])
  expect(resolve(id, 'decline', page)).toEqual({ ok: true })
  expect(answers).toEqual([{ jsonrpc: '2.0', id: 0, result: { decision: 'decline' } }])
  expect(packets.at(-1)).toMatchObject({ id, resolved: true })
  expect(resolve(id, 'decline', page).error).toBe('Approval is no longer available.')
})

test('Codex never waits for an answer that nobody will give', () => {
  const { ask, answers, packets, cancelAll } = approvalsOfShop()
  ask('item/tool/requestUserInput', {})
  ask(COMMAND, { command: 'ls', threadId: 'a helper' })
  expect(answers).toMatchObject([
    { id: 0, error: { code: -32601 } },
    { id: 1, result: { decision: 'cancel' } },
  ])
  for (let i = 0; i < 9; i++) ask(COMMAND, { command: 'ls' })
  expect([answers.length, packets.length], 'the ninth is one too many').toEqual([3, 8])
  cancelAll()
  expect([answers.length, packets.filter(({ resolved }) => resolved).length]).toEqual([11, 8])
})
