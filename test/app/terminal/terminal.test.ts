import { expect, test } from 'vitest'
import { isPidAlive } from '../../../src/lib/base/process/processIdentity'
import { openVineyard, person } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'

test('a person works in several terminals, which go on out of sight and end with the page', async () => {
  const app = await openVineyard({ env: { SHELL: '/bin/bash' } })
  const { page } = app
  const { press } = person(page)
  const pane = page.locator('[data-terminal-pane]')
  const screen = () => pane.getByRole('tabpanel').innerText()
  const reads = (text: string | RegExp) => expect.poll(screen, { timeout: 30_000 }).toMatch(text)
  const selected = (name: string) => pane.getByRole('tab', { name, exact: true, selected: true }).waitFor()
  async function run(command: string) {
    await pane.getByRole('tabpanel').locator('textarea:focus').waitFor({ state: 'attached' })
    await page.keyboard.type(`${command}\n`)
  }

  await press('Terminal')
  await pane.waitFor()
  // Nobody waits for the emulator.
  await page.keyboard.type(
    'echo "shell $$ in $(basename "$PWD")"; printf "\\033[31mred \\033[32mgreen \\033[34mblue\\033[m\\n"\n',
  )
  await reads(/shell \d+ in vineyard/)
  const shell = Number(/shell (\d+)/.exec(await screen())![1])

  // The browser has uses of its own for these keys.
  app.pressKey('ctrl+shift+t')
  await selected('Terminal 2')
  // A full-screen program fills every row, also after a resize.
  await run('seq 1000 | LESS= less')
  const lastLine = async () => Number(/(\d+)\s+:\s*$/.exec(await screen())?.[1])
  const fillsRows = async () =>
    (await lastLine()) === (await pane.locator('.xterm-rows:visible > *').count()) - 1
  await expect.poll(fillsRows, { timeout: 30_000 }).toBe(true)
  const before = await lastLine()
  await page.setViewportSize({ width: 1300, height: 1000 })
  await expect.poll(lastLine, { timeout: 30_000 }).toBeGreaterThan(before)
  await expect.poll(fillsRows, { timeout: 30_000 }).toBe(true)
  await page.keyboard.press('Control+Shift+T')
  await run('seq 200000; exit 3')
  await reads(/200000[\s\S]*ended with code 3/)
  app.pressKey('ctrl+Tab')
  await selected('Terminal 1')
  await takeScreenshots(page, 'terminal')

  await pane.getByRole('tab', { name: 'Terminal 2' }).click({ button: 'middle' })
  await press('End and close')
  await press('New terminal tab')
  await selected('Terminal 4')
  app.pressKey('ctrl+shift+w')
  await selected('Terminal 3')
  for (let count = 2; count < 12; count++) await press('New terminal tab')
  expect(await pane.getByTitle('Terminal tab limit reached').isDisabled()).toBe(true)

  await pane.getByRole('tab', { name: 'Terminal 1', exact: true }).click()
  await page.keyboard.press('Control+`')
  await pane.waitFor({ state: 'hidden' })
  await page.keyboard.press('Control+`')
  await run('echo "still $$"')
  await reads(`still ${shell}`)

  await page.reload()
  await expect.poll(() => isPidAlive(shell), { timeout: 20_000 }).toBe(false)
  await selected('Terminal 1')
})
