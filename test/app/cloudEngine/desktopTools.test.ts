import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { isPidAlive } from '../../../src/lib/base/process/processIdentity'
import { failures } from '../../fakes/backend/answers'
import { asCloud } from '../../fakes/backend/routes/cloudEngine'
import { startFakeBackend } from '../../fakes/backend/server'
import { layDemoHome } from '../../fakes/demo/home'
import { startApplication } from '../../support/application'
import { person } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'
import { temporaryFolder } from '../../support/temporaryFolder'

test('the cloud engine reads, writes and runs in the project, is undone, and its command dies with the application', async () => {
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const home = temporaryFolder()
  layDemoHome(home)
  const inGarden = (file: string) => join(home, 'garden', file)
  const env = { TARQUEN_BACKEND_URL: asCloud(backend.url), TARQUEN_SHOW_INTERNAL_RECEIPTS: '1' }
  const app = await startApplication({ home, env })
  const { page } = app
  const { chat, press, say } = person(page)
  let turns = 0
  async function ask(words: string, answer: string) {
    await say(words)
    await chat.getByText(answer).first().waitFor()
    turns++
    await expect.poll(() => app.telemetry('turn_end'), { timeout: 20_000 }).toHaveLength(turns)
  }

  await press('New chat')
  await chat.getByRole('button', { name: /Engine/ }).click()
  await page.getByText('Nuvro 2 Pro').click()
  await page.keyboard.press('Escape')

  await ask('read README.md', 'Valves, sensors and notes')
  await ask('read ../x.md', 'Path traversal not allowed: ../x.md')
  await ask('note edit the file: sow kale', 'Noted in')
  expect(readFileSync(inGarden('notes/today.md'), 'utf8')).toBe('edit the file: sow kale\n')
  const posted = backend.requests.findLast(({ route }) => route.endsWith('/tool-result'))
  expect(posted?.body.result).toMatchObject({ status: 'ok', diff: { file: 'notes/today.md', added: 2 } })
  await takeScreenshots(page, 'desktop-tools')

  await say('/undo ')
  await chat.getByText('Rewound to before the last turn').waitFor()
  expect(existsSync(inGarden('notes/today.md'))).toBe(false)
  await ask('/plan note sow leeks', 'Plan mode is read-only (blocked append).')
  await press('Turn off')

  backend.next('POST /api/nuvro2/turn/tool-result', ...Array(5).fill(failures.broken))
  await ask('run ls notes/seeds.md', 'The tool result could not reach Nuvro.')
  await expect.poll(() => app.telemetry('nuvro2_remote_tool_post_failed')).toMatchObject([{ attempts: 5 }])

  await say('run echo $$ > pid.tmp && mv pid.tmp pid.txt && exec sleep 600')
  await expect.poll(() => existsSync(inGarden('pid.txt')), { timeout: 20_000 }).toBe(true)
  const command = Number(readFileSync(inGarden('pid.txt'), 'utf8'))
  app.process.kill('SIGKILL')
  await expect.poll(() => isPidAlive(command), { timeout: 20_000 }).toBe(false)
})
