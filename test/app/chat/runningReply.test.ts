import { expect, test } from 'vitest'
import { newChat, person } from '../../support/person'

test('while a reply runs it can be read, stopped and written after', async () => {
  const { page, claude } = await newChat('Claude')
  const { chat, composer, press, reads, say } = person(page)
  const controls = page.getByRole('button', { name: /^(Send|Queue|Stop)$/ })
  const shown = () =>
    controls.evaluateAll(buttons => buttons.map(({ textContent, ariaLabel }) => ariaLabel ?? textContent))
  await say(`Red or white? ${'It is for the feast. '.repeat(50)}OPTIONS: [Red, White]`)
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
  for (const name of ['Browser', 'Hide chat', 'Hide browser']) await press(name)
  await expect.poll(() => read.boundingBox()).toEqual(before)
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

  await press('Set goal')
  await keyboard.send('Input.imeSetComposition', { text: 'ぶど', selectionStart: 2, selectionEnd: 2 })
  await page.keyboard.press('Escape')
  const goal = page.getByRole('textbox', { name: 'New goal' })
  expect(await goal.inputValue()).toBe('ぶど')
  // On a Mac, an input method that shows the unfinished word in a window of its own.
  await keyboard.send('Input.insertText', { text: 'ぶどう' })
  await keyboard.send('Input.dispatchKeyEvent', {
    type: 'keyDown',
    key: 'Enter',
    code: 'Enter',
    windowsVirtualKeyCode: 229,
  })
  expect(await goal.inputValue()).toBe('ぶどう')
})

test('whoever hears the screen hears that a reply comes, and then all of it, once', async () => {
  const { page } = await newChat('Claude')
  const { reads, say } = person(page)
  await page.evaluate(`
    window.heard = []
    new MutationObserver(changes => {
      for (const { target, addedNodes } of changes) {
        const element = target instanceof Element ? target : target.parentElement
        const live = element?.closest('[aria-live], [role=log], [role=status], [role=alert]')
        if (live && live.ariaLive !== 'off' && !element.closest('[aria-hidden=true]'))
          heard.push(...[...addedNodes].map(node => node.textContent))
      }
    }).observe(document.body, { subtree: true, childList: true, characterData: true })`)
  await say('Are the **rows** watered?')
  await reads('You said: Are the rows watered?')
  await expect
    .poll(() => page.evaluate('heard'))
    .toEqual(['Nuvro is working', 'Nuvro: You said: Are the rows watered?'])
})

test('a command of Codex waits for a yes, and Escape is a no', async () => {
  const { page } = await newChat('Codex')
  const { composer, reads, say } = person(page)
  await say('runs rm -r vines')
  const decline = page.getByRole('button', { name: 'Decline' })
  await decline.and(page.locator(':focus')).waitFor()
  await page.keyboard.press('Escape')
  await reads('You said decline.')
  await composer.and(page.locator(':focus')).waitFor()
})

test('Codex goes on with a goal after its reply, until the person stops it', async () => {
  const { page, inPage } = await newChat('Codex')
  const { press, reads, say } = person(page)
  await say('pursues a goal')
  await reads('On it.')
  await page.getByRole('button', { name: /^Pursuing goal/ }).waitFor()
  const atWork = () => inPage(async tarquen => tarquen.listProjectWork((await tarquen.listProjects())[0]!.id))
  // It's what a quit would end.
  await expect.poll(atWork).toEqual([expect.stringMatching(/^the goal in “/)])
  await press('Stop')
  await page.getByRole('button', { name: /^Goal paused/ }).waitFor()
  await expect.poll(atWork).toEqual([])
  await expect.poll(() => page.getByRole('button', { name: 'Stop' }).count()).toBe(0)
  await say('Thanks')
  await reads('You said: Thanks')
})
