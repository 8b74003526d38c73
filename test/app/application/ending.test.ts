import { expect, test } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { startApplication } from '../../support/application'
import { hostOf } from '../../support/connect'
import { processesOf } from '../../support/launch'
import { answerQuestion, person } from '../../support/person'
import { desk, openChat } from '../windows/desk'

test('what would end running work asks first and names it', async () => {
  const { options, press: pressKey } = await desk(1400, 900)
  const env = { ...options.env, ...fakeClaude().env, SHELL: '/bin/sh' }
  const app = await startApplication({ ...options, env })
  const { page } = app
  page.setDefaultTimeout(30_000)
  const { press, say } = person(page)
  // Without a listener, the test's own connection to the browser would let the window close.
  hostOf(page).on('dialog', () => {})
  const pane = page.locator('[data-terminal-pane]')
  const question = page.getByRole('alertdialog')

  await page.getByTitle('Show threads').click()
  await openChat(page, 'Frost')
  await say('does not listen')
  await press('Terminal')
  await pane.locator('textarea:focus').waitFor({ state: 'attached' })
  await page.keyboard.type('sleep 600\n')
  const hasSleep = () => processesOf(app.home).some(({ command }) => command.startsWith('sleep 600'))
  await expect.poll(hasSleep).toBe(true)
  await press('Close Terminal 1')
  await question.getByText('It ends sleep, which is still running there.').waitFor()
  await question.getByRole('button', { name: 'Cancel' }).click()
  await question.waitFor({ state: 'detached' })

  pressKey('alt+F4')
  const native = await app.otherWindow('Quit Nuvro?')
  const named = await native.locator('body').innerText()
  expect(named).toContain('the reply in “Frost”')
  expect(named).toContain('sleep in a terminal')
  await answerQuestion(native, 'Cancel')

  // The list comes back beside the chat.
  await press('Hide terminal')
  await page.locator('[data-project-row-id="vineyard"]').click({ button: 'right' })
  await page.getByRole('menuitem', { name: /^Remove/ }).click()
  await question.getByText('It ends the reply in “Frost” and sleep in a terminal.').waitFor()
  await question.getByRole('button', { name: 'Remove' }).click()
  await page.locator('[data-project-row-id="vineyard"]').waitFor({ state: 'detached' })

  // Nothing is left that would end.
  pressKey('alt+F4')
  await app.exited
})
