import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { signInCode } from '../fakes/backend/routes/account'
import { startFakeBackend } from '../fakes/backend/server'
import { readToken, signInOf } from '../fakes/backend/tokens'
import { fakeClaude } from '../fakes/claude/fakeClaude'
import { fakeDesktop } from '../fakes/desktop'
import { launchForTest, startApplication } from '../support/application'
import { pathsIn } from '../support/cloudFolders/trees'
import { person, signedInHome, vineyard } from '../support/person'

/** Automatic syncing waits for so long after an edit. */
const QUIET_MS = 15_000

test('Ann signs out and Bob signs in, and nothing of hers is shown to him, sent or synced', async () => {
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const [home, garden, desktop, claude] = [signedInHome(), vineyard(), fakeDesktop(), fakeClaude()]
  writeFileSync(join(garden, 'notes.md'), 'Prune the pear trees.')
  const { page, inPage } = await startApplication({
    home,
    env: {
      ...claude.env,
      ...desktop.env,
      TARQUEN_BACKEND_URL: backend.url,
      TARQUEN_APP_URL: backend.url,
      TARQUEN_FAKE_PICK_DIRECTORY: garden,
    },
  })
  const { composer, list, press, reads, say } = person(page)
  const open = (view: string) => page.locator(`[data-sidebar-nav=${view}]`).click()
  const shown = () => page.locator('body').innerText()
  async function fromProfile(item: string) {
    await press('Open profile menu')
    await page.getByRole('menuitem', { name: item }).click()
  }

  await press('Add a folder')
  await composer.waitFor()
  await inPage(async tarquen => {
    const [project] = await tarquen.listProjects()
    await tarquen.syncCloudFolder({ projectId: project!.id, computerId: 'personal' })
    await tarquen.macBrowserJobsSet(true)
  })
  expect(pathsIn(backend.computers.ofPerson('ann').folder)).toContain('projects/vineyard/notes.md')
  await say('walks the rows')
  await page.getByText('stands well.').first().waitFor()
  await say('Send Rosa the keys.')
  await press('Add project')
  await page.getByRole('region', { name: 'Cloud workspaces' }).getByText('Acme').click()
  await list.getByText('Acme').waitFor()
  await open('inbox')
  await reads('Gmail synced')
  await page.keyboard.press('c')
  await page.keyboard.type('rosa@lane.example')
  await open('calendar')
  await page.locator('[data-calendar-block]').first().waitFor()

  // She sends from an inbox of her own, also while she works for a business.
  for (const accountId of ['default', 'work'])
    await inPage(
      (tarquen, accountId) => tarquen.googleAccounts({ projectId: '', action: 'disconnect', accountId }),
      accountId,
    )
  await open('crm')
  await reads('7 people')
  await press('Noor Haddad')
  await page
    .getByRole('complementary', { name: 'Noor Haddad' })
    .getByRole('button', { name: /^Send/ })
    .click()
  await press('Connect Gmail')
  const signIns = () => backend.requests.filter(({ route }) => route.endsWith('/google/start'))
  await expect.poll(signIns).toHaveLength(1)
  expect(signIns()[0]!.headers).not.toHaveProperty('x-business-id')

  await fromProfile('Sign out')
  await fromProfile('Sign in')
  await press('Continue in your browser')
  const signInPage = () => desktop.opened().at(-1) ?? ''
  await expect.poll(signInPage).toContain('/auth/cli')
  const state = new URL(signInPage()).searchParams.get('state')!
  const link = `nuvro://auth?code=${signInCode(state)}&state=${state}`
  backend.computers.ofPerson('bob').status = 'missing'
  backend.next('POST /api/auth/cli/exchange', signInOf('bob'))
  const before = backend.requests.length
  await launchForTest({ home, args: [link] }).exited
  await page.getByRole('button', { name: 'Open profile menu' }).getByText('bob@nuvro.example').waitFor()
  const signedInAt = Date.now()
  writeFileSync(join(garden, 'notes.md'), 'Cover the vines.')
  // The reply ends behind which she has left a message waiting.
  claude.enough()

  // A link that was used changes nothing.
  await launchForTest({ home, args: [link] }).exited
  expect(await page.getByRole('dialog').count()).toBe(0)

  await list.getByText('Acme').waitFor({ state: 'detached' })
  expect(await list.getByText('vineyard').count()).toBe(1)
  await page.getByRole('button', { name: 'Cloud', exact: true }).waitFor()
  const seen: string[] = []
  for (const [view, sign] of [
    ['inbox', 'Gmail synced'],
    ['calendar', 'Google Calendar synced'],
    ['crm', '7 people'],
  ] as const) {
    await open(view)
    await reads(sign)
    seen.push(await shown())
  }
  await press('Add project')
  await page.getByText('No cloud workspaces yet').waitFor()
  seen.push(await shown())
  for (const text of seen) expect(text).not.toMatch(/\bAnn\b|ann@|Acme|rosa@/)
  expect(await inPage(tarquen => tarquen.macBrowserJobsGet())).toMatchObject({ enabled: false })
  expect(await inPage(tarquen => tarquen.bootstrapCloudProject())).toMatchObject({ ok: false })

  await sleep(Math.max(0, signedInAt + QUIET_MS + 5000 - Date.now()))
  expect(pathsIn(backend.computers.ofPerson('bob').folder)).toEqual([])
  expect(backend.computers.ofPerson('bob').status).toBe('missing')
  const senders = backend.requests
    .slice(before)
    .flatMap(({ token }) => readToken(token, 'access')?.person.id ?? [])
  expect(new Set(senders)).toEqual(new Set(['bob']))
  expect(claude.calls().map(({ message }) => message)).not.toContainEqual(expect.stringContaining('Rosa'))
})
