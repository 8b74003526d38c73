import { expect, test } from 'vitest'
import { fakeBridge } from '../../../test/support/fakeIpc'
import { createActionTickets } from '../../lib/security/actionTickets'
import { createConfirmations } from '../../lib/security/confirmations'
import type { BootstrapInstallerConfirmation, BootstrapInstallResult } from '../../types'
import { installersFeature } from './installers'

/** A window that asks for Codex; answers what it got and what happened on the way. */
async function askToInstall({
  isTrusted = true,
  confirmation = {} as Partial<BootstrapInstallerConfirmation>,
  outcome = async (): Promise<BootstrapInstallResult> => ({ ok: true, tool: 'codex' }),
}) {
  const { bridge, tarquen } = fakeBridge()
  const steps: string[] = []
  installersFeature({
    bridge,
    isTrustedSender: () => isTrusted,
    ...createConfirmations(createActionTickets()),
    installBootstrapTool: tool => {
      steps.push(`installed ${tool}`)
      return outcome()
    },
    forgetReadiness: () => steps.push('readiness forgotten'),
  })
  const answer = await tarquen.installBootstrapTool('codex', {
    confirmed: true,
    source: 'setup-computer-installer',
    tool: 'codex',
    issuedAt: Date.now(),
    ...confirmation,
  })
  return { answer, steps }
}

test('a confirmed installation runs, and readiness is looked at anew', async () => {
  expect(await askToInstall({})).toEqual({
    answer: { ok: true, tool: 'codex' },
    steps: ['installed codex', 'readiness forgotten'],
  })
})

const unconfirmed = { ok: false, tool: 'codex', code: 'confirm_installer_required' }

test.each([
  ['an unknown window', { isTrusted: false }, { ok: false, tool: 'codex', error: 'untrusted sender' }],
  ['a confirmation for another tool', { confirmation: { tool: 'claude' as const } }, unconfirmed],
  [
    'an answer to the native question that took too long',
    { confirmation: { issuedAt: Date.now() - 16_000 } },
    unconfirmed,
  ],
])('%s installs nothing', async (_, request, refusal) => {
  const { answer, steps } = await askToInstall(request)
  expect(answer).toMatchObject(refusal)
  expect(steps).toEqual([])
})

test('an installation that breaks off tells why', async () => {
  const outcome = async () => {
    throw new Error('The log folder could not be made.')
  }
  const { answer, steps } = await askToInstall({ outcome })
  expect(answer).toEqual({ ok: false, tool: 'codex', error: 'The log folder could not be made.' })
  expect(steps).toEqual(['installed codex'])
})
