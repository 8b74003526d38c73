import { expect, onTestFinished, test } from 'vitest'
import { startFakeBackend } from '../../fakes/backend/server'
import { startApplication } from '../../support/application'
import { person, signedInHome, vineyard } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'

test('a person works through their mail from the keyboard', async () => {
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const home = signedInHome()
  const env = { TARQUEN_BACKEND_URL: backend.url, TARQUEN_FAKE_PICK_DIRECTORY: vineyard() }
  const { page } = await startApplication({ home, env })
  const { press, reads, composer } = person(page)
  const keys = async (...pressed: string[]) => {
    for (const key of pressed) await page.keyboard.press(key)
  }
  const rows = page.locator('[data-inbox-row]')
  const hasRows = (count: number) => expect.poll(() => rows.count(), { timeout: 20_000 }).toBe(count)
  const writes = () =>
    backend.requests.filter(({ route }) => route.startsWith('POST /api/integrations/gmail'))
  const openInbox = () => page.locator('[data-sidebar-nav=inbox]').click()

  await press('Add a folder')
  await composer.waitFor()
  await openInbox()
  await reads('Gmail synced')
  await hasRows(9)

  await keys('ArrowDown', 'e')
  await hasRows(8)
  await page.locator('[data-inbox-toast]').waitFor()
  await keys('z')
  await hasRows(9)
  expect(writes()).toEqual([])
  await takeScreenshots(page, 'inbox-list')

  await keys('Enter')
  await page.locator('[data-inbox-detail-body]').getByText('book a table').waitFor()
  await keys('r')
  await page.keyboard.type('Yes, see you there.')
  await page.getByLabel('Reply all').check()
  await takeScreenshots(page, 'inbox-reply')
  await keys('Control+Enter')
  await reads('Sent to maya@okafor.example.')
  await page.locator('[role=listbox]:focus').waitFor()
  expect(writes()).toMatchObject([{ body: { body: 'Yes, see you there.', cc: 'ben@adler.example' } }])

  await keys('Escape', 'c')
  await page.keyboard.type('tomas@hillside.example')
  await keys('Escape', '/')
  await page.keyboard.type('frost')
  await keys('Enter')
  await hasRows(1)
  await keys('c')
  expect(await page.getByRole('textbox', { name: 'To', exact: true }).inputValue()).toBe(
    'tomas@hillside.example',
  )
  await keys('Control+i')
  await page.locator('[data-desk-chat=inbox] textarea').waitFor()
  await takeScreenshots(page, 'inbox-compose')
  await keys('Control+i')
  await press('Discard')
  await page.locator('[data-inbox-search-active]').getByText('Clear').click()
  await hasRows(9)

  await page.getByLabel('gmail account').selectOption('work')
  await hasRows(2)
  // An archive that is held when the person leaves isn't lost.
  await rows.first().locator('[data-inbox-archive]').click()
  await press('New chat')
  await expect
    .poll(() => writes().at(-1), { timeout: 20_000 })
    .toMatchObject({
      route: 'POST /api/integrations/gmail/messages/roadmap/archive',
      body: { account_id: 'work' },
    })
  await openInbox()
  await reads('Gmail synced')
  await hasRows(1)

  await press('New chat')
  await backend.close()
  await openInbox()
  await page.getByText(/^Gmail is slow right now\. Showing your inbox from/).waitFor()
  await reads('Signed contract')
  await takeScreenshots(page, 'inbox-saved')
})
