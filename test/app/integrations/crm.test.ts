import { expect, onTestFinished, test } from 'vitest'
import { startFakeBackend } from '../../fakes/backend/server'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { crmFolder } from '../../fakes/crm/crmFolder'
import { startApplication } from '../../support/application'
import { gitProject } from '../../support/gitProject'
import { answerQuestion, person, signedInHome } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'

test('a person writes to a lead, fills the list of a workspace, and works the CRM on this computer', async () => {
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const home = signedInHome()
  const { root } = gitProject(crmFolder())
  const env = { ...fakeClaude().env, TARQUEN_BACKEND_URL: backend.url, TARQUEN_FAKE_PICK_DIRECTORY: root }
  const app = await startApplication({ home, env })
  const { page } = app
  const { composer, press, reads } = person(page)
  const crm = page.getByRole('region', { name: 'CRM' })
  const use = (name: string) => crm.getByRole('button', { name, exact: true }).click()
  const sent = () =>
    backend.requests.filter(({ route }) => route.endsWith('/desk/send')).map(({ body }) => body)
  async function switchTo(name: string) {
    await crm.getByRole('button', { name: 'Switch workspace' }).click()
    await page.getByRole('menuitemradio', { name }).click()
  }

  await press('Add a folder')
  await composer.waitFor()
  await press('CRM')
  await reads('7 people')
  await takeScreenshots(page, 'crm-desk')
  await page.getByRole('button', { name: /^Notifications/ }).click()
  await page.getByText('Amara Diallo replied').click()
  await crm.getByRole('complementary', { name: 'Amara Diallo' }).waitFor()
  await use('Close')
  await use('Noor Haddad')
  await page.keyboard.press('Escape')
  await crm.getByRole('complementary').waitFor({ state: 'detached' })
  await use('Noor Haddad')
  await page.keyboard.press('ArrowDown')
  await use('Send')
  await reads('Fill the highlighted part before sending.')
  await takeScreenshots(page, 'crm-person')

  // The countdown goes on while the person is elsewhere.
  await crm.getByLabel('Email text').fill('Hi Ben, may I bring a box?')
  await use('Send')
  await press('Inbox')
  await crm.waitFor({ state: 'detached' })
  await expect
    .poll(sent, { timeout: 30_000 })
    .toMatchObject([{ lead_id: 'ben@example.com', kind: 'first', body: 'Hi Ben, may I bring a box?' }])
  await press('CRM')
  await reads('Sent to Ben Okoro. Follow-up reminder set.')
  await reads('6 people')

  await switchTo('Acme')
  await reads('Acme has no CRM yet')
  await takeScreenshots(page, 'crm-install')
  await use('Add the CRM')
  await reads('Nobody on this list yet')
  await takeScreenshots(page, 'crm-empty')
  await press('Paste or upload people')
  await crm.getByLabel('People to add').fill('Ida Berg <ida@example.com>\nnobody')
  await use('Add people')
  await reads('1 person')
  await reads('Added 1 person, skipped 1. Line 2: No email address.')
  const file = { name: 'people.csv', mimeType: 'text/csv', buffer: Buffer.from('Rue,rue@example.com') }
  await crm.locator('input[type="file"]').setInputFiles(file)
  await reads('Added 1 person from people.csv.')

  await switchTo('On this computer')
  const question = await app.otherWindow('Trust this folder?')
  await question.getByText('This folder wants to run apps/crm/crm.py. Trust it?').waitFor()
  await answerQuestion(question, 'Trust folder')
  await crm.getByText(/8 real contacts/).waitFor()
  await takeScreenshots(page, 'crm-local')
  await crm.getByLabel('Name *').fill('Vera Holm')
  await press('Add to CRM')
  await crm.getByText(/9 real contacts/).waitFor()
  await crm.getByText('Vera Holm').first().click()
  await crm.getByLabel('Notes').first().fill('Met at the fair')
  // Another window has them as a customer by now.
  const elsewhere = { identifier: 'Vera Holm', values: { status: 'customer' }, projectPath: root }
  await app.inPage((tarquen, change) => tarquen.crmMutate({ op: 'update', ...change }), elsewhere)
  await press('Save changes')
  await crm.getByRole('status').getByText('Saved.').waitFor()
  await expect.poll(() => crm.getByLabel('Status').first().inputValue()).toBe('customer')
  expect(await crm.getByLabel('Notes').first().inputValue()).toBe('Met at the fair')
  const touch = crm.getByLabel('What happened *')
  await touch.fill('Called')
  await press('Log it')
  await touch.fill('Called. Write on Monday')
  await crm.getByRole('status').getByText('Saved.').nth(1).waitFor()
  expect(await touch.inputValue(), 'what was typed meanwhile').toContain('Write on Monday')
  await press('← Back')
  await crm.getByLabel('Describe a list').fill('customers over $1k')
  await press('Make a list')
  await crm.getByText(/^Saved "Customers over \$1k" — 1 contact/).waitFor()
  expect(sent()).toHaveLength(1)
})
