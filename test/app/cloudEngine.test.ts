import { expect, onTestFinished, test } from 'vitest'
import { asCloud } from '../fakes/backend/routes/cloudEngine'
import { startFakeBackend } from '../fakes/backend/server'
import { layDemoHome } from '../fakes/demo/home'
import { startApplication } from '../support/application'
import { person } from '../support/person'
import { takeScreenshots } from '../support/screenshots'
import { temporaryFolder } from '../support/temporaryFolder'

test('a person chats with the cloud engine, with the computer of a business, and quits in the middle of a reply', async () => {
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const home = temporaryFolder()
  layDemoHome(home)
  const env = { TARQUEN_BACKEND_URL: asCloud(backend.url), TARQUEN_SHOW_INTERNAL_RECEIPTS: '1' }
  const app = await startApplication({ home, env })
  const { page } = app
  const { chat, list, press, reads, say } = person(page)
  const bodies = (route: string) =>
    backend.requests.filter(call => call.route.endsWith(route)).map(({ body }) => body)
  const turnsEnded = (count: number) =>
    expect.poll(() => app.telemetry('turn_end'), { timeout: 20_000 }).toHaveLength(count)

  await press('New chat')
  await chat.getByRole('button', { name: /Engine/ }).click()
  await page.getByText('Nuvro 2 Pro').waitFor()
  await takeScreenshots(page, 'cloud-engine-picker')
  await page.getByText('Nuvro 2 Pro').click()
  await page.keyboard.press('Escape')

  await say('hello')
  await reads('You said: hello')
  await chat.getByText('Validated').waitFor()
  await say('read README.md')
  await turnsEnded(2)
  expect(bodies('/tool-result')).toHaveLength(1)
  expect(bodies('/turn')[1]).toMatchObject({
    model: 'nuvro:pro',
    local_executor: true,
    previous_messages: [{ content: 'hello' }, { content: 'You said: hello' }],
  })

  await say('a big job')
  await chat.getByText('I ran out of steps').waitFor()
  await takeScreenshots(page, 'cloud-engine-chat')
  await press('Continue')
  await turnsEnded(4)
  expect(bodies('/turn')[3]!.message).toContain('<nuvro_work_in_progress>')

  await say('take your time')
  await chat.getByText('Step 2.').waitFor()
  await press('Stop')
  await turnsEnded(5)
  expect(app.telemetry('turn_receipt').at(-1)).toMatchObject({ status: 'interrupted', source: 'abort' })
  await chat.getByText('[stopped by user]').waitFor()
  expect(await chat.getByText('Stopped before it finished').count()).toBe(0)
  await takeScreenshots(page, 'cloud-engine-stopped')

  await list.getByText('Acme', { exact: true }).hover()
  await press('New chat in Acme')
  await chat.getByRole('button', { name: /Engine/ }).click()
  await page.getByText('Cloud workspace', { exact: true }).click()
  await page.keyboard.press('Escape')
  await say('good morning')
  await reads('The computer heard: good morning')

  await list.getByText('hello', { exact: true }).click()
  await reads('You said: hello')
  await say('take your time')
  await expect.poll(() => bodies('/turn'), { timeout: 20_000 }).toHaveLength(6)
  await app.quit()
  expect(app.telemetry('turn_end').at(-1)).toMatchObject({ backend: 'nuvro2-tools', status: 'app_quit' })
  expect(app.telemetry('turn_receipt').filter(({ status }) => status === 'error')).toEqual([])
})
