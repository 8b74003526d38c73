import { existsSync, mkdirSync, realpathSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { fakeCodex } from '../../fakes/codex/fakeCodex'
import { startApplication } from '../../support/application'
import { person, vineyard } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'

const TARQUEN_QV_BIN = fileURLToPath(new URL('../../fakes/qv/qv.js', import.meta.url))

test('a session of qv is picked up, plans, is undone, fails, and goes on with Codex towards a goal', async () => {
  const folder = vineyard()
  const { page, home } = await startApplication({
    env: { ...fakeCodex().env, TARQUEN_QV_BIN, TARQUEN_FAKE_PICK_DIRECTORY: folder },
  })
  const { chat, composer, press, reads, say } = person(page)
  const sessions = join(home, '.nuvro/sessions')
  mkdirSync(sessions, { recursive: true })
  const session = { id: 's1', cwd: realpathSync(folder), title: 'Watering', turns: 1, mode: 'pro' }
  writeFileSync(join(sessions, 'index.json'), JSON.stringify({ sessions: [session] }))
  writeFileSync(
    join(sessions, 's1.jsonl'),
    JSON.stringify({ type: 'turn', user: 'When?', assistant: 'At dawn.' }),
  )
  const isIdle = () => page.getByRole('button', { name: 'Stop' }).waitFor({ state: 'hidden' })
  await press('Add a folder')

  await say('/sessions ')
  await page.getByRole('option', { name: 'Watering' }).waitFor()
  await takeScreenshots(page, 'commands-sessions')
  await page.keyboard.press('Enter')
  await reads('At dawn.')

  await say('/plan writes')
  await reads('I would add a line to notes.md.')
  await isIdle()
  await page.reload()
  await press('Turn off')
  await say('writes')
  await reads('I added a line to notes.md.')
  await isIdle()
  expect(existsSync(join(folder, 'notes.md'))).toBe(true)
  await say('/undo ')
  await chat.getByText('Rewound to before').waitFor()
  expect(existsSync(join(folder, 'notes.md'))).toBe(false)
  await say('/undo ')
  await chat.getByText('No checkpoint available to undo.').waitFor()

  await say('goes silent')
  await press('Stop')
  await page.getByRole('button', { name: 'Resume' }).waitFor()
  await say('crashes')
  await reads('Out of credits.')
  await takeScreenshots(page, 'commands-failure')
  await press('Local Claude')
  await chat.getByText('Claude is not ready on this machine: ').waitFor()
  await press('Local Codex')
  await chat.getByText('You said: Pick up this Nuvro turn from another engine').waitFor()
  await person(page).list.getByText('handoff -> Codex').waitFor()

  await isIdle()
  await press('Set goal')
  await page.getByRole('textbox', { name: 'New goal' }).fill('Ripe grapes')
  await takeScreenshots(page, 'commands-set-goal')
  await page.keyboard.press('Enter')
  await chat.getByText('You said: Set the goal of this chat').waitFor()
  await isIdle()
  await say('has a goal')
  await chat.getByRole('button', { name: 'Ship it' }).click()
  await takeScreenshots(page, 'commands-goal')
  await page.keyboard.press('Escape')

  await isIdle()
  await say('/plan ')
  await reads('Plan mode')
  await say('Cut everything')
  await chat.getByText('Codex has no plan mode.').waitFor()
  expect(await composer.inputValue()).toBe('Cut everything')
  await takeScreenshots(page, 'commands-plan')
})
