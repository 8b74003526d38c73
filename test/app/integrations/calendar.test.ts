import { expect, onTestFinished, test, vi } from 'vitest'
import { localDateTime } from '../../../src/renderer/integrations/calendar/model/days'
import { asCloud } from '../../fakes/backend/routes/cloudEngine'
import { startFakeBackend } from '../../fakes/backend/server'
import { layDemoHome } from '../../fakes/demo/home'
import { fakeMac } from '../../fakes/mac/fakeMac'
import { startApplication } from '../../support/application'
import { takeScreenshots } from '../../support/screenshots'
import { temporaryFolder } from '../../support/temporaryFolder'

const PATIENCE = { timeout: 30_000 }
const ZONE = 'America/Los_Angeles'

test('a person plans their week in two calendars, and still sees it when the backend has gone', async () => {
  vi.stubEnv('TZ', ZONE)
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const [home, mac] = [temporaryFolder(), fakeMac()]
  layDemoHome(home)
  const today = localDateTime(new Date()).slice(0, 10)
  const yoga = ['u1', 'Yoga', `${today}T13:00:00`, `${today}T14:00:00`, 'Studio', '', 'false', 'Home']
  mac.answer('osascript', { when: 'EKEventStore', stdout: yoga.join('\u001f') })
  const { page, inPage } = await startApplication({
    home,
    env: { ...mac.env, TZ: ZONE, TARQUEN_BACKEND_URL: asCloud(backend.url), TARQUEN_WORKSPACE_FOLDER: home },
  })
  const view = page.locator('[data-calendar-view=true]')
  const reads = (text: string) => expect.poll(() => view.innerText(), PATIENCE).toContain(text)
  const press = (name: string) => view.getByRole('button', { name, exact: true }).click()
  const blocks = (hasText: string) => view.locator('[data-calendar-block]', { hasText })
  const sent = (method: string) =>
    backend.requests.filter(({ route }) => route.startsWith(method) && route.includes('calendar'))

  await page.locator('[data-sidebar-nav=calendar]').click()
  await reads('Google Calendar + Apple Calendar synced')
  await reads('+120 XP today')
  expect(await view.locator('[data-calendar-day-col]').count()).toBe(7)
  expect(await view.locator(`[data-calendar-day-col="${today}"] [title^="Yoga · 1:00"]`).count()).toBe(1)
  await takeScreenshots(page, 'calendar-week')

  await blocks('Irrigation review').click()
  const guest = (address: string) => view.locator(`[data-calendar-rsvp] [title="${address}"]`).innerText()
  expect([await guest('ben@example.com'), await guest('cleo@example.com')]).toEqual(['✓\nben', '○\ncleo'])
  await press('Yes')
  await expect.poll(() => guest('ann@nuvro.example'), PATIENCE).toContain('✓')
  await takeScreenshots(page, 'calendar-event')

  await press('Reschedule')
  await view.getByLabel('Start').fill('2027-03-14T02:30')
  await reads('That time is skipped by the clock change.')
  await view.getByLabel('Start').fill(`${today}T18:00`)
  await view.getByLabel('End', { exact: true }).fill(`${today}T18:30`)
  await press('Move event')
  await reads('Event rescheduled.')
  expect(sent('PUT')).toMatchObject([
    { body: { start: expect.stringContaining('T18:00:00-0'), timezone: ZONE } },
  ])

  await view.getByLabel('Quick add').fill('Team lunch today at noon for 45 min')
  await page.keyboard.press('Enter')
  await reads('Goes to Google Calendar')
  await takeScreenshots(page, 'calendar-form')
  await page.keyboard.press('Enter')
  await reads('Created Team lunch.')
  await blocks('Team lunch').waitFor()

  await view.locator('[data-calendar-view-switch=month]').click()
  expect(await view.locator('[data-calendar-cell]').count()).toBeGreaterThanOrEqual(28)
  await takeScreenshots(page, 'calendar-month')
  await blocks('Morning round').first().click()
  await press('Cancel event')
  await view.getByLabel('The whole series').check()
  await press('Cancel series')
  await reads('Series cancelled.')
  await expect.poll(() => blocks('Morning round').count(), PATIENCE).toBe(0)

  await press('Week')
  await blocks('Yoga').click()
  await press('Prepare')
  await page.locator('[data-desk-chat=calendar]').getByText('Help me prep for').first().waitFor()
  await takeScreenshots(page, 'calendar-chat')

  const operator = await inPage(tarquen => tarquen.getCurrentOperator())
  expect(operator.careerXp).toMatchObject({ totalXp: 2640, level: 3 })

  await backend.close()
  await page.reload()
  await reads('Calendar incomplete')
  await reads('Team lunch')
  await takeScreenshots(page, 'calendar-unreached')
})
