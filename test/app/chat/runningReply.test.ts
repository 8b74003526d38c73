import { expect, test } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeCodex } from '../../fakes/codex/fakeCodex'
import { openVineyard, person } from '../../support/person'

test('while a reply runs it can be read, stopped and written after', async () => {
  const claude = fakeClaude()
  const { page } = await openVineyard(claude)
  const { chat, composer, press, reads, say } = person(page)
  const controls = page.getByRole('button', { name: /^(Send|Queue|Stop)$/ })
  const shown = () =>
    controls.evaluateAll(buttons => buttons.map(({ textContent, ariaLabel }) => ariaLabel ?? textContent))
  await say('Red or white? OPTIONS: [Red, White]')
  await chat.getByRole('button', { name: 'Red', exact: true }).click()
  await reads('You said: Red')
  await expect.poll(shown).toEqual(['Send'])
  await chat.getByRole('button', { name: 'Copy reply' }).last().press('Enter')
  await chat.getByRole('button', { name: 'Copied' }).waitFor({ state: 'attached' })

  await say('walks the rows')
  await reads('Row 60 stands well.')
  await expect.poll(shown).toEqual(['Queue', 'Stop'])
  await chat.hover()
  await page.mouse.wheel(0, -100_000)
  const read = chat.getByText('You said: Red', { exact: true })
  await expect.poll(async () => (await read.boundingBox())?.y).toBeGreaterThan(0)
  // Waits until the scrolling has ended.
  await read.hover()
  await say('Thanks')
  const before = await read.boundingBox()
  const rows = await chat.getByText(/^Row \d+ stands/).count()
  await reads(`Row ${rows + 10} stands well.`)
  expect(await read.boundingBox()).toEqual(before)
  await press('Jump to latest')
  claude.enough()
  await reads('You said: Thanks')
  await expect.poll(shown).toEqual(['Send'])

  const keyboard = await page.context().newCDPSession(page)
  await composer.focus()
  await keyboard.send('Input.imeSetComposition', { text: 'ぶど', selectionStart: 2, selectionEnd: 2 })
  await page.keyboard.press('Enter')
  expect(await composer.inputValue()).toContain('ぶど')
  await keyboard.send('Input.insertText', { text: 'ぶどう' })
  await page.keyboard.press('Enter')
  await reads('You said: ぶどう')
})

test('a command of Codex waits for a yes, and Escape is a no', async () => {
  const { page } = await openVineyard(fakeCodex())
  const { composer, press, reads, say } = person(page)
  await press('Engine')
  await page.getByRole('menuitemradio', { name: 'Codex' }).click()
  await say('runs rm -r vines')
  const decline = page.getByRole('button', { name: 'Decline' })
  await decline.and(page.locator(':focus')).waitFor()
  await page.keyboard.press('Escape')
  await reads('You said decline.')
  await composer.and(page.locator(':focus')).waitFor()
})
