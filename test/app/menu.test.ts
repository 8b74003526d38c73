import { expect, test } from 'vitest'
import { hostOf } from '../support/connect'
import { newChat, person } from '../support/person'

/** An application with a person writing in it. Keys are those of the computer's own keyboard. */
async function writing(words: string) {
  const app = await newChat('Claude')
  const { composer } = person(app.page)
  await composer.fill(words)
  const host = hostOf(app.page)
  const hasKeyboard = async () =>
    (await host.evaluate(`document.activeElement.matches('controlledframe')`)) &&
    app.page.evaluate(`document.activeElement.matches('textarea')`)
  await expect.poll(hasKeyboard).toBe(true)

  /** Nothing in the page can look into a menu. That one is open shows by its having the keyboard. */
  async function inMenu(open: () => unknown, ...keys: string[]) {
    await open()
    await expect.poll(hasKeyboard).toBe(false)
    for (const key of keys) app.pressKey(key)
    await expect.poll(hasKeyboard).toBe(true)
  }
  return { app, composer, hasKeyboard, inMenu }
}

test('the application menu edits what the person was writing, however it is opened', async () => {
  const { app, composer, inMenu } = await writing('grapes')
  const button = app.page.getByRole('button', { name: 'Application menu' })
  await inMenu(() => app.pressKey('F10'), 'Down', 'Right', 'End', 'Return')
  await inMenu(() => app.pressKey('alt'), 'e', 'Return', 'c', 'Return')
  await expect.poll(() => composer.inputValue()).toBe('')
  await inMenu(() => button.click(), 'e', 'Right', 'p', 'space')
  await expect.poll(() => composer.inputValue()).toBe('grapes')

  await inMenu(() => app.pressKey('F10'), 'x', 'Right', 'Escape', 'Escape')
  await inMenu(() => app.pressKey('alt'), 'alt')
  app.pressKey('s')
  await expect.poll(() => composer.inputValue()).toBe('grapess')
})

test('a right click on text offers to cut it, and nothing of the browser’s', async () => {
  const { app, composer, inMenu } = await writing('grapes')
  await composer.selectText()
  await inMenu(() => composer.click({ button: 'right', position: { x: 24, y: 16 } }), 'Down', 'Return')
  await expect.poll(() => composer.inputValue()).toBe('')
  expect(app.windows()).toHaveLength(1)
})

test("the menu's shortcuts work while it is closed, and its zoom enlarges the page", async () => {
  const { app, hasKeyboard, inMenu } = await writing('')
  const scale = () => app.page.evaluate('devicePixelRatio')
  await inMenu(() => app.pressKey('F10'), 'v', 'Right', 'z', 'Return')
  await expect.poll(scale).toBeGreaterThan(1)
  app.pressKey('ctrl+0')
  await expect.poll(scale).toBe(1)

  await Promise.all([app.page.waitForEvent('load'), app.pressKey('ctrl+r')])
  await expect.poll(hasKeyboard).toBe(true)
  app.pressKey('ctrl+shift+n')
  await expect.poll(() => app.pages().length).toBe(2)
  await expect.poll(app.windows).toHaveLength(2)
})
