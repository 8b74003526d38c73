import { expect, onTestFinished, test } from 'vitest'
import { asCloud } from '../../fakes/backend/routes/cloudEngine'
import { startFakeBackend } from '../../fakes/backend/server'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { layDemoHome } from '../../fakes/demo/home'
import { startApplication } from '../../support/application'
import { takeScreenshots } from '../../support/screenshots'
import { temporaryFolder } from '../../support/temporaryFolder'

test('a person makes an app and fills it, reads an audit, and keeps an idea', async () => {
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const home = temporaryFolder()
  layDemoHome(home)
  const claude = fakeClaude()
  const env = { ...claude.env, TARQUEN_BACKEND_URL: asCloud(backend.url), TARQUEN_APP_PROFILE: 'musician' }
  const { page, inPage } = await startApplication({ home, env })
  const view = page.getByRole('main')
  const press = (name: string | RegExp) => view.getByRole('button', { name, exact: true }).first().click()
  const reads = (text: string) => view.getByText(text, { exact: true }).first().waitFor()
  async function open(slug: string) {
    await press('← All apps')
    await view.locator(`[data-app-card="${slug}"]`).click()
  }

  await page.locator('[data-apps-launcher]').click()
  await reads('Experimental')
  await takeScreenshots(page, 'apps-gallery')
  await view.getByLabel('Describe your app').fill('an egg timer')
  await press('Make it')
  await reads('A list cannot ring. I could make a list of what is due.')
  await view.getByLabel('Describe your app').fill('')
  await press('a list of books I want to read')
  await press('Make it')
  await reads('My books')

  await view.getByLabel('Notes').fill('Lent by Noor.')
  await press('Add entry')
  await reads('Check Title.')
  for (const title of ['Dune', 'Emma']) {
    await view.getByLabel('Title *').fill(title)
    await view.getByLabel('Status').selectOption('Next')
    await press('Add entry')
    await reads(title)
  }
  await takeScreenshots(page, 'apps-local')
  await press('Archive')
  await reads('Archived (1)')
  await press('Edit')
  await page.keyboard.press('End')
  await page.keyboard.type(' II\n')
  await reads('Dune II')

  // The window comes back to the same app, and to what was half typed.
  await view.getByLabel('Title *').fill('Persua')
  await page.reload()
  await reads('Dune II')
  await expect.poll(() => view.getByLabel('Title *').inputValue()).toBe('Persua')
  expect(await inPage(tarquen => tarquen.getLocalApp('/not/registered', 'x'))).toMatchObject({
    error: 'Choose a local project.',
  })

  await open('security')
  await reads('Sample')
  await open('aeo')
  await reads('Live')
  await takeScreenshots(page, 'apps-audit')
  await press('score by domain')
  await reads('As you asked')
  await press(/^garden\.example/)
  await press('Generate the fixes for garden.example')
  await expect
    .poll(() => claude.calls().find(({ message }) => message?.includes('weak signals are: Schema'))?.args, {
      timeout: 30_000,
    })
    .toContain('--append-system-prompt')
  await takeScreenshots(page, 'apps-hand-over')

  await open('divo-redud')
  await view.getByLabel('Idea title').fill('A pond')
  // Half an idea outlasts a look elsewhere.
  await open('divo-redud')
  await view.getByLabel('Idea title').focus()
  await page.keyboard.press('Enter')
  await press('Edit notes')
  await page.keyboard.type('With frogs.')
  await press('Save notes')
  await press('Archive')
  await reads('No ideas yet')
  await press('Archived (1)')
  await reads('With frogs.')
  await takeScreenshots(page, 'apps-ideas')

  await open('ambient')
  await view.getByRole('switch', { checked: false }).click()
  await view.getByRole('switch', { checked: true }).waitFor()
  await takeScreenshots(page, 'apps-ambient')
  await open('all-work')
  await view.locator('[data-all-work-row=waiting]', { hasText: 'Scout' }).waitFor()
  await takeScreenshots(page, 'apps-all-work')
  await press('← All apps')
  await press('Component gallery →')
  await reads('Four restaurants replied')
  await takeScreenshots(page, 'apps-kit')
  await press('Copy')
  await view.getByRole('button', { name: 'Copied' }).waitFor()
})
