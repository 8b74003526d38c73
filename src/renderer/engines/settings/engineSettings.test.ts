import { expect, onTestFinished, test, vi } from 'vitest'
import type { CliReadiness } from '../../../types'
import { mayCopyInstallCommand, mayCopyStageCommand } from './acpCommands'
import { engineCards } from './engineCards'
import { engineLabelForIds } from './engineLabelForIds'
import { type LoginResult, pollEngineLoginStatus } from './pollEngineLoginStatus'

const proof = 'npm run acp:live-proof-queue -- --engine a --confirm-paid-turn'
const install =
  'npm run acp:registry-install-binaries -- --agent ab --confirm-install --allow-network-downloads --write-overrides --write-receipt'

test.each([
  ['live_proof', proof, true],
  ['live_proof', `${proof} --confirm-install`, false],
  ['live_proof', `${proof}; rm -rf ~`, false],
  ['live_proof', `${proof}\nrm -rf ~`, false],
  ['live_proof', `${proof} $(rm -rf ~)`, false],
  ['live_proof', install, false],
  ['registry_install', install, true],
  ['registry_install', `${install} --confirm-paid-turn`, false],
  ['product_exposure', 'npm run acp:product-exposure -- --approve-live-proved --write', true],
  ['something_new', proof, false],
])('for the stage %s, "%s" may be copied: %s', (id, command, may) => {
  expect(mayCopyStageCommand({ id, approvalRequired: true }, command, true)).toBe(may)
  expect(mayCopyStageCommand({ id, approvalRequired: true }, command, false)).toBe(false)
})

test('an install command is offered only for the very agent that it names', () => {
  const may = (id: string) => mayCopyInstallCommand({ id, nextCommands: [install] }, true, ['a', 'ab'])
  expect([may('ab'), may('a')]).toEqual([true, false])
})

test('cards and receipts know an engine under each of its names', () => {
  const readiness = {
    claude: { ok: true, detail: '', accountLabel: 'Work' },
    codex: { ok: false, auth: false },
  } as CliReadiness
  const cards = engineCards({ readiness, isCloudReady: false, defaultEngine: 'codex-acp' })
  expect(cards.filter(({ active }) => active)).toMatchObject([
    { id: 'codex', ready: false, action: 'Sign in' },
  ])
  expect(cards.slice(5, 7)).toMatchObject([{ detail: 'Work' }, { detail: 'Not installed', action: 'Set up' }])
  expect([['CLAUDE-x'], ['claudette', 'kimi-2'], []].map(engineLabelForIds)).toEqual([
    'Claude',
    'Nuvro 2 Fast',
    'Nuvro engine',
  ])
})

test.each([
  ['Not logged in', 'Sign in'],
  // It wasn't found, or is too old.
  ['not checked', 'Set up'],
])('an engine whose sign-in is "%s" offers: %s', (authDetail, action) => {
  const engine = { ok: false, auth: false, authDetail }
  const readiness = { claude: engine, codex: engine } as CliReadiness
  const cards = engineCards({ readiness, isCloudReady: false, defaultEngine: 'codex' })
  const found = cards.filter(({ id }) => id === 'claude-acp' || id === 'codex')
  expect(found).toMatchObject([{ action }, { action }])
})

test('a sign-in is followed to its end, and is no success while the accounts can not be read', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const waiting = { ok: true, pending: true, output: 'Code ABCD' }
  const answers = [waiting, waiting, { ok: true, pending: false }]
  const ask = async () => answers.shift()!
  const shown: LoginResult[] = []
  pollEngineLoginStatus({
    bridge: { getClaudeLoginStatus: ask, getCodexLoginStatus: ask },
    engine: 'codex',
    loginId: 'l1',
    show: result => shown.push(result),
    refreshAccounts: () => Promise.reject(new Error()),
  })
  await vi.runAllTimersAsync()
  expect(shown).toEqual([waiting, { ok: false, pending: false, error: 'Could not update account status.' }])
})
