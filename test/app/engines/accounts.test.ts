import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeCodex } from '../../fakes/codex/fakeCodex'
import { openVineyard, person } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'

test('in the settings a person adds a Codex account and connects Muse', async () => {
  const codex = fakeCodex()
  const { page, home } = await openVineyard({ env: { ...fakeClaude().env, ...codex.env } })
  const { press, reads, say } = person(page)
  const dialog = page.getByRole('dialog', { name: 'Settings' })
  const card = (name: string) => dialog.getByRole('group', { name, exact: true })
  await page.keyboard.press('Control+,')

  await card('Codex').getByRole('button').first().click()
  await dialog.getByLabel('Account label').fill('Work')
  await press('Add account')
  await dialog.getByText('enter the code ABCD-1234').waitFor()
  await takeScreenshots(page, 'accounts-sign-in')
  await dialog.getByText('Signed in.', { exact: true }).waitFor()
  const use = card('Codex').getByRole('button', { name: 'Use', exact: true })
  await use.click()
  await card('Codex')
    .getByText(/^Work\s*In use$/)
    .waitFor()

  await card('Muse').getByRole('button').first().click()
  await dialog.getByLabel('API key').fill('my-key')
  await page.keyboard.press('Enter')
  await card('Muse').getByText('Key added.', { exact: true }).waitFor()
  await card('Muse').getByRole('button', { name: 'Manage' }).waitFor()
  expect(readFileSync(join(home, '.nuvro/muse.json'), 'utf8')).toBe('{"api_key":"my-key"}')
  await takeScreenshots(page, 'accounts-muse')

  // An error in a chat leads to this page.
  await press('Computer')
  const tool = dialog.locator('[data-bootstrap-tool="codex"]')
  await tool.getByRole('button', { name: 'Sign in again' }).click()
  await tool.getByText(/^Work\s*In use$/).waitFor()
  await takeScreenshots(page, 'accounts-computer')

  await page.keyboard.press('Escape')
  await press('Engine:')
  await page.getByRole('menuitemradio', { name: 'Muse', exact: true }).waitFor()
  await page.getByRole('menuitemradio', { name: 'Codex', exact: true }).click()
  await say('hello')
  await reads('You said: hello')
  expect(codex.asked('start')).toMatchObject({ codexHome: join(home, '.tarquen/codex-accounts/homes/work') })
})
