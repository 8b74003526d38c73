import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { fakeClaude } from '../fakes/claude/fakeClaude'
import { fakeCodex } from '../fakes/codex/fakeCodex'
import { openVineyard, person } from '../support/person'
import { takeScreenshots } from '../support/screenshots'

const hasFocus = (control: Locator) => control.and(control.page().locator(':focus')).waitFor()

test('whoever types on while Codex asks answers nothing and loses no letter', async () => {
  const { page } = await openVineyard(fakeCodex())
  const { composer, press, reads, say } = person(page)
  // Behind a dialog it has no role.
  const text = page.locator('textarea')
  const decline = page.getByRole('button', { name: 'Decline' })
  await press('Engine')
  await page.getByRole('menuitemradio', { name: 'Codex' }).click()
  await say('runs rm -rf build')
  let typed = ''
  do {
    await page.keyboard.type('and so ')
    typed += 'and so '
  } while (!(await decline.isVisible()))
  await page.keyboard.type('on')

  await hasFocus(decline)
  await page.keyboard.type(' after a pause')
  expect(await text.inputValue()).toBe(`${typed}on after a pause`)

  await hasFocus(decline)
  await page.keyboard.press('Tab')
  await page.keyboard.press('Shift+Tab')
  await page.keyboard.press('Space')
  await reads('You said decline.')
  await hasFocus(composer)
  await press('Declined 1 thing')
  await reads('Declined: rm -rf build')
  await takeScreenshots(page, 'declined-command')
})

test('an error stands apart from answers, and after Retry the person writes on', async () => {
  const { page } = await openVineyard(fakeClaude())
  const { chat, composer, say } = person(page)
  await say('is refused')
  const failure = chat.getByRole('group', { name: 'This reply ended with an error.' })
  expect(await failure.innerText()).toContain('Claude')
  expect(await chat.locator('[data-role="assistant"] [data-message-part="text"]').count()).toBe(0)
  await failure.getByRole('button', { name: 'Retry' }).press('Enter')
  await failure.nth(1).waitFor()
  await hasFocus(composer)
})
