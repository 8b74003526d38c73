import { expect, onTestFinished, test } from 'vitest'
import { asCloud, atTheComputer } from '../fakes/backend/routes/cloudEngine'
import { startFakeBackend } from '../fakes/backend/server'
import { layDemoHome } from '../fakes/demo/home'
import { fakeMac } from '../fakes/mac/fakeMac'
import { startApplication } from '../support/application'
import { person } from '../support/person'
import { temporaryFolder } from '../support/temporaryFolder'

const BAR = 'Nuvro is using your computer'
const PATIENCE = { timeout: 30_000 }

test('a person lets the cloud engine use their Mac, and takes it back in every way there is', async () => {
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const [home, mac] = [temporaryFolder(), fakeMac()]
  layDemoHome(home)
  const app = await startApplication({ home, env: { ...mac.env, TARQUEN_BACKEND_URL: asCloud(backend.url) } })
  const { page } = app
  const { chat, press, reads, say } = person(page)
  const banner = page.locator('[data-computer-use-banner]')
  const turnsEnded = (count: number) =>
    expect.poll(() => app.telemetry('turn_end'), PATIENCE).toHaveLength(count)
  const requests = (op: string) =>
    mac
      .calls('nuvro-computer-helper')
      .map(({ input }) => JSON.parse(input!))
      .filter(request => request.op === op)
  async function question() {
    const asks = async () => {
      for (const other of page.context().pages())
        if (
          await other
            .getByText('Let Nuvro use')
            .count()
            .catch(() => 0)
        )
          return other
    }
    await expect.poll(asks, PATIENCE).toBeDefined()
    return (await asks())!
  }
  async function begin(...steps: Record<string, unknown>[]) {
    backend.next('POST /api/nuvro2/turn', atTheComputer(steps))
    await say('carry on')
    await banner.waitFor()
    await expect.poll(app.windows, PATIENCE).toContain(BAR)
  }
  const longWait = Array(30).fill({ action: 'wait', seconds: 10 })

  await press('New chat')
  await chat.getByRole('button', { name: /Engine/ }).click()
  await page.getByText('Nuvro 2 Pro').click()
  await page.keyboard.press('Escape')
  await say('use my computer')
  await reads('Computer use is off')
  await turnsEnded(1)
  await app.inPage(tarquen => tarquen.computerUse.setEnabled(true))
  await say('use my computer')
  await reads('Needs a macOS permission first')
  await turnsEnded(2)

  mac.answer(
    'osascript',
    { when: 'CGPreflight', stdout: '{"screen":true,"accessibility":true}' },
    { when: BAR, stdout: '[4711]' },
  )
  await say('use my computer')
  const asked = await question()
  await asked.getByRole('button', { name: 'Always allow' }).click()
  await reads('Done on your screen.')
  await banner.waitFor({ state: 'detached' })
  expect(await chat.locator('[data-computer-shot]').count()).toBe(4)
  expect(requests('type')).toMatchObject([{ text: '6*7=', capture: { exclude_window_ids: [4711] } }])
  expect((await app.inPage(tarquen => tarquen.computerUse.getStatus())).allowedApps).toEqual(['Calculator'])
  await turnsEnded(3)

  await begin(...longWait)
  const bar = await app.otherWindow(BAR)
  await expect.poll(() => bar.evaluate('innerHeight'), PATIENCE).toBe(44)
  await bar.screenshot({ path: 'test/output/computer-use-bar.png' })
  await bar.getByRole('button', { name: 'Stop' }).click()
  await turnsEnded(4)
  await expect.poll(app.windows, PATIENCE).not.toContain(BAR)

  await begin(...longWait)
  app.pressKey('Escape')
  await turnsEnded(5)
  await expect.poll(app.windows, PATIENCE).not.toContain(BAR)

  await begin({ action: 'click', x: 1000, y: 100 })
  const unanswered = await question()
  await banner.getByRole('button', { name: 'Stop' }).click()
  await turnsEnded(6)
  await expect.poll(() => unanswered.isClosed(), PATIENCE).toBe(true)
  expect(requests('click')).toEqual([])
  expect(app.telemetry('computer_use_stop').map(({ reason }) => reason)).toEqual([
    'stop_button',
    'esc',
    'renderer',
  ])

  await begin(...longWait)
  await page.reload()
  await turnsEnded(7)
  await expect.poll(app.windows, PATIENCE).not.toContain(BAR)

  await begin(...longWait)
  expect(await app.quit()).toBe(0)
})
