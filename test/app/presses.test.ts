/** What a hurried or trembling hand does: the riskiest acts of the application, each pressed once too often. */
import type { Locator } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { asCloud } from '../fakes/backend/routes/cloudEngine'
import { startFakeBackend } from '../fakes/backend/server'
import { fakeCodex } from '../fakes/codex/fakeCodex'
import { layDemoHome } from '../fakes/demo/home'
import { fakeNuvro } from '../fakes/nuvro/fakeNuvro'
import { startApplication } from '../support/application'
import { showAllSurfaces } from '../support/surfaces'
import { temporaryFolder } from '../support/temporaryFolder'

/** Long enough for a press too many to have done its harm. */
const AFTERMATH_MS = 700

test('a press too many does nothing that nobody meant, and on purpose people press as fast as they like', async () => {
  const home = temporaryFolder()
  layDemoHome(home)
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const [codex, tool] = [fakeCodex(), fakeNuvro()]
  const TARQUEN_BACKEND_URL = asCloud(backend.url)
  const { page, inPage } = await startApplication({
    home,
    env: { ...codex.env, ...tool.env, TARQUEN_BACKEND_URL, TARQUEN_WORKSPACE_FOLDER: home, SHELL: '/bin/sh' },
  })

  const button = (name: string) => page.getByRole('button', { name, exact: true }).first()
  const open = (place: string) => page.locator(`[data-sidebar-nav=${place}]`).click()
  async function holdEnter(control: Locator) {
    await control.focus()
    for (let repeats = 0; repeats < 15; repeats++) await page.keyboard.down('Enter')
    await page.keyboard.up('Enter')
  }
  async function pressEnterTwice(control: Locator) {
    await control.focus()
    for (const key of ['Enter', 'Enter']) await page.keyboard.press(key)
  }

  const mails = page.locator('[data-inbox-row]')
  const terminals = page.locator('[data-terminal-pane]').getByRole('tab')
  const days = page.locator('[data-calendar-day-col]')
  const note = page.getByRole('main').getByRole('textbox', { name: 'Message' })
  const allowed = () => codex.messages().filter(({ result }) => JSON.stringify(result)?.includes('accept'))
  const cancelled = () => backend.requests.filter(({ route }) => route.startsWith('DELETE')).length
  const called = (verb: string) => tool.calls().filter(({ args }) => args[1] === verb).length
  let firstDay = ''

  const acts: [name: string, act: () => Promise<unknown>, outcome: () => unknown, expected: unknown][] = [
    [
      'a double click allows one command of two',
      () => button('Allow once').dblclick(),
      () => allowed().length,
      1,
    ],
    ['the other still asks', () => button('Decline').click(), () => allowed().length, 1],
    [
      'a held Enter asks before it cancels an event',
      async () => {
        await open('calendar')
        await page.locator('[data-calendar-block]', { hasText: 'Morning round' }).first().click()
        await holdEnter(button('Cancel event'))
      },
      async () => [cancelled(), await button('Keep it').count()],
      [0, 1],
    ],
    [
      'so do two quick strokes',
      async () => {
        await button('Keep it').click()
        await pressEnterTwice(button('Cancel event'))
      },
      async () => [cancelled(), await button('Keep it').count()],
      [0, 1],
    ],
    [
      'three quick clicks turn three weeks',
      async () => {
        firstDay = (await days.first().getAttribute('data-calendar-day-col'))!
        await button('Next week').click({ clickCount: 3 })
      },
      async () =>
        (Date.parse((await days.first().getAttribute('data-calendar-day-col'))!) - Date.parse(firstDay)) /
        (24 * 60 * 60 * 1000),
      21,
    ],
    [
      'a double click archives one mail',
      async () => {
        await open('inbox')
        await mails.nth(1).hover()
        await mails.nth(1).locator('[data-inbox-archive]').dblclick()
      },
      () => mails.count(),
      8,
    ],
    [
      'the same beside the open mail',
      async () => {
        await mails.first().click()
        await page
          .getByRole('toolbar', { name: 'Message' })
          .getByRole('button', { name: 'Archive' })
          .dblclick()
      },
      () => mails.count(),
      7,
    ],
    [
      'a double click ends one terminal',
      async () => {
        await button('Terminal').click()
        for (const tab of [2, 3]) {
          await button('New terminal tab').click()
          await terminals.nth(tab - 1).waitFor()
        }
        await button('Close Terminal 1').dblclick()
      },
      () => terminals.allInnerTexts(),
      ['Terminal 2', 'Terminal 3'],
    ],
    [
      'a second press on "Get it done" starts no second task',
      async () => {
        await button('Hide terminal').click()
        await button('Tasks').click()
        const { x, y, width, height } = (await button('Get it done').boundingBox())!
        for (let presses = 0; presses < 3; presses++) {
          await page.mouse.click(x + width / 2, y + height / 2)
          await page.waitForTimeout(900)
        }
      },
      () => called('claim'),
      1,
    ],
    [
      'a held Enter writes lines',
      async () => {
        await button('New chat').click()
        await note.focus()
        await page.keyboard.down('Shift')
        for (let repeats = 0; repeats < 4; repeats++) await page.keyboard.down('Enter')
        for (const key of ['Enter', 'Shift']) await page.keyboard.up(key)
      },
      () => note.inputValue(),
      '\n\n\n\n',
    ],
    [
      'a held Enter asks what becomes of a teammate’s tasks',
      async () => {
        await page.getByText('Roster', { exact: true }).click()
        await page.locator('[data-member=basil]').getByText('Basil').click()
        await page.locator('[aria-label^="Basil: "]').click()
        await holdEnter(button('Archive Basil'))
      },
      () => page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).count(),
      1,
    ],
  ]

  await showAllSurfaces(page)
  await note.waitFor()
  for (const message of ['runs ls beds', 'runs rm -r notes'])
    await inPage(
      (tarquen, message) => tarquen.startCodexChat({ requestId: message, threadId: message, message }),
      message,
    )
  for (const [name, act, outcome, expected] of acts) {
    await act()
    await page.waitForTimeout(AFTERMATH_MS)
    await expect.poll(outcome, { message: name }).toEqual(expected)
  }
})
