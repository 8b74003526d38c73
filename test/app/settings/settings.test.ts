import { expect, test } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { fakeMembers } from '../../support/fakeMembers'
import { openVineyard } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'

test('a person goes through their settings', async () => {
  const nuvro = fakeNuvro()
  nuvro.fail({ '--version': 'refuses' })
  const { page, inPage } = await openVineyard({ env: { ...fakeClaude().env, ...nuvro.env } })
  const dialog = page.getByRole('dialog', { name: 'Settings' })
  const press = (name: string | RegExp, within = dialog) =>
    within.getByRole('button', { name, exact: true }).click()
  const reads = (words: string, within = dialog) => within.getByText(words, { exact: true }).first().waitFor()
  const row = (name: string) => dialog.getByRole('group', { name, exact: true })

  // What this test can't have for real: a backend's services, a Mac's permissions, a release feed, an installer.
  await fakeMembers(page, tarquen => {
    const answering = (answer: unknown) => async () => answer
    const installs: unknown[] = []
    const computer = {
      enabled: true,
      screenRecording: 'granted',
      accessibility: false,
      allowedApps: ['Notes'],
    }
    const checks = { chat_db_exists: true, chat_db_readable: false }
    const work = {
      account_id: 'work',
      email: 'ann@work.example',
      display_name: 'Work',
      products: { gmail: { connected: true } },
    }
    const stages = [
      {
        id: 'live_proof',
        approvalRequired: true,
        count: 2,
        command: 'npm run acp:live-proof-queue -- --confirm-paid-turn; date',
      },
    ]
    Object.assign(globalThis, { installs })
    return {
      computerUse: {
        ...tarquen.computerUse,
        getStatus: answering(computer),
        setEnabled: answering({ ...computer, enabled: false }),
      },
      async installBootstrapTool(...asked: unknown[]) {
        installs.push(asked)
        return { ok: false, logPath: '/logs/codex.log' }
      },
      getAcpConnectionStatus: answering({
        approvalPacket: { ok: true, stages },
        registryAgents: { agents: [] },
      }),
      connectMuse: answering({ ok: true }),
      /** The project's file names an agent. */
      async getNuvroReadiness(cwd?: string) {
        const told = await tarquen.getNuvroReadiness()
        return { ...told, cloud: { ...told.cloud, ready: cwd?.endsWith('vineyard') === true } }
      },
      macBrowserJobsGet: answering({ ok: true, enabled: false }),
      macBrowserJobsSet: () => Promise.reject(new Error('EPIPE')),
      getVoiceCreditUsage: () => Promise.reject(new Error('The credits could not be read.')),
      getUpdateStatus: answering({
        enabled: true,
        status: 'downloaded',
        currentVersion: '0.1.0',
        downloadedVersion: '0.2.0',
        progress: { percent: 104.6, transferred: 9e7, total: 9e7 },
      }),
      installUpdate: answering({ ok: false, error: 'The installer is not ready.' }),
      getIntegrationStatus: answering({ ok: true, status: { gmail: true, slack: true } }),
      getGmailAccounts: answering({
        ok: true,
        accounts: [{ accountId: 'work', email: work.email, displayName: 'Work' }],
      }),
      googleAccounts: answering({ ok: true, accounts: [work] }),
      startIntegration: answering({ ok: false, error: 'Full Disk Access is missing.', status: { checks } }),
      disconnectIntegration: answering({ ok: false, error: 'Only an owner may disconnect Slack.' }),
    }
  })

  await page.keyboard.press('Control+,')
  await press(/^Default engine for new chats/)
  await page.getByRole('menuitemradio', { name: 'Codex' }).click()
  await dialog.getByRole('button', { name: 'Options' }).click()
  await press('XHigh')
  await reads('XHigh thinking effort · Standard speed')
  await press(/^Engine for app chats/)
  await page.getByRole('menuitemradio', { name: 'Claude Code' }).click()
  expect(await page.evaluate("localStorage['tarquen.lifeapp.engine']")).toBe('claude-acp')
  await takeScreenshots(page, 'settings-engines')
  await press('Check', row('Nuvro 2 Fast'))
  await reads('Nuvro 2 Fast is ready.')
  await press('Connect', row('Muse'))
  await dialog.getByLabel('API key').fill('key')
  await press('Connect Muse')
  await reads('Key added.')
  expect(await dialog.getByRole('button', { name: 'Check command' }).isDisabled()).toBe(true)
  await takeScreenshots(page, 'settings-muse')

  await press('Computer')
  const codex = dialog.locator('[data-bootstrap-tool="codex"]')
  await codex.getByRole('button', { name: 'Install', exact: true }).dblclick()
  await reads('Confirm to run the installer.')
  expect(await page.evaluate('installs')).toEqual([])
  await press('Confirm install')
  await reads('Installer failed')
  expect(await page.evaluate('installs')).toEqual([
    [
      'codex',
      { confirmed: true, source: 'setup-computer-installer', tool: 'codex', issuedAt: expect.any(Number) },
    ],
  ])
  await reads('Could not verify the install. Tap Install, then Check again.')
  await takeScreenshots(page, 'settings-computer')
  await dialog.getByRole('checkbox', { name: 'Computer use' }).click()
  const computerUse = dialog.getByRole('checkbox', { name: 'Computer use', checked: false })
  await computerUse.waitFor()
  expect(await computerUse.isDisabled()).toBe(process.platform !== 'darwin')
  await dialog.getByRole('checkbox', { name: 'Browse from texts on this Mac' }).click()
  await reads('Could not change this setting. Try again.')
  await takeScreenshots(page, 'settings-computer-use')

  await press('Voice')
  await reads('The credits could not be read.')
  await press('Copy signoff')
  await reads('Copied')
  await takeScreenshots(page, 'settings-voice')

  await press('Updates')
  await press('Restart to update')
  await reads('The installer is not ready.')
  await reads('100%')
  await takeScreenshots(page, 'settings-updates')

  await inPage(tarquen => tarquen.interfaceSet({ name: 'Harvest', font: 'serif' }))
  await press('Account')
  await reads('Harvest')
  await press('Reset')
  await reads('Default')
  await takeScreenshots(page, 'settings-account')

  await press('Integrations')
  await press('Check', row('iMessage'))
  await reads('Set up iMessage')
  await takeScreenshots(page, 'settings-imessage')
  await press('Disconnect', row('Slack'))
  await press('Confirm disconnect')
  await reads('Only an owner may disconnect Slack.')
  await reads('Connected', row('Slack'))
  await takeScreenshots(page, 'settings-integrations')
  await page.keyboard.press('Escape')
  await dialog.waitFor({ state: 'hidden' })

  // The palette that led to them is gone when they close.
  await page.keyboard.press('ControlOrMeta+k')
  await page.keyboard.type('open settings')
  await page.keyboard.press('Enter')
  await dialog.waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('textbox', { name: 'Message' }).and(page.locator(':focus')).waitFor()
})
