import { spawnSync } from 'node:child_process'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { launchForTest, startApplication } from '../../support/application'
import { fixRunsAtWork } from '../../support/fixRunsAtWork'
import { answerQuestion, person } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'

test('a flagged problem lands on main, an app is built and opened, and a kill leaves nothing running', async () => {
  const { home, root, origin, stateDir, env: fakes } = fixRunsAtWork()
  const env = {
    ...fakes,
    TARQUEN_INTERNAL: '1',
    TARQUEN_DESKTOP_SOURCE_ROOT: root,
    TARQUEN_FAKE_PICK_DIRECTORY: root,
  }
  const app = await startApplication({ home, env })
  const { page } = app
  const { composer, chat, press, reads, say } = person(page)
  async function ask(words: string, answer = 'Allow once') {
    await say(words)
    await answerQuestion(await app.otherWindow('Allow Nuvro action?'), answer)
  }
  await press('Add a folder')
  await composer.fill('/fi')
  await page.getByText('Have a problem fixed, reviewed and merged').waitFor()

  await ask('/fix the kettle is cold', 'Cancel')
  await reads('Action canceled. Native confirmation is required.')
  expect(readdirSync(stateDir)).toEqual([])

  await ask('/fix the kettle is cold')
  await reads('Fix merged')
  await reads(`Commit: ${origin.run('rev-parse', 'main')}.`)

  await ask('make me a notes app, and work on it for ever')
  await reads('Building your app')
  await takeScreenshots(page, 'fix-run-building')
  await press('Stop build')
  await reads('App build stopped')

  await ask('Can you please make me a reading list app?')
  await reads('App ready')
  await chat.getByRole('button', { name: 'Build details' }).last().click()
  await takeScreenshots(page, 'fix-run-app')

  await ask('/fix think about it for ever')
  await reads('Building an isolated fix with the selected engine.')
  app.process.kill('SIGKILL')
  await app.exited

  const again = person((await startApplication({ home, env })).page)
  await again.list.getByTitle('Show threads').click()
  await again.press('the kettle is cold')
  await again.reads('Interrupted when Nuvro restarted. Check the retained work before retrying.')
  const stops = readdirSync(stateDir).filter(name => name.endsWith('.stop'))
  expect(stops.map(name => readFileSync(join(stateDir, name), 'utf8')).sort()).toEqual([
    'operator stopped',
    'restart',
  ])
  await again.press('Open app')
  await again.chat.getByRole('button', { name: 'All apps' }).waitFor()
  await again.chat.getByText('Reading list').first().waitFor()
})

test('from a shell, each script refuses what it was not started for', async () => {
  const job = fixRunsAtWork().jobFor('the kettle is cold', { ownerPid: 1 })
  async function run(name: string, ...args: string[]) {
    const { exited, printed } = launchForTest({ script: `scripts/${name}.js`, args })
    return `${await exited} ${printed.out}${printed.err}`
  }
  writeFileSync(job.jobFile, JSON.stringify(job))
  expect(await run('native-problem-loop', '--job', job.jobFile)).toBe(
    '1 {"nativeProblemLoop":true,"stage":"blocked","message":"Nuvro closed before the fix could be safely landed."}\n',
  )
  expect(await run('native-codex-external', 'hello')).toBe(
    '1 Native Codex requires an inherited fleet Seatbelt boundary\n',
  )
  expect(spawnSync('scripts/native-problem-verify', { encoding: 'utf8' })).toMatchObject({
    status: 1,
    stderr: 'The fix needs its own executable bug regression at the assigned path.',
  })
})
