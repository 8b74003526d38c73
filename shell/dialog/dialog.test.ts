import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { BrowserContext, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { connectToBrowser } from '../../test/support/connect'
import { temporaryFolder } from '../../test/support/temporaryFolder'
import { app } from '../app'
import { commandLine } from '../commandLine'
import { evaluate } from '../evaluate'
import { setPath } from '../paths'
import { runningEngine, startEngine } from '../startEngine'
import { BrowserWindow } from '../window'
import { dialog } from '.'
import { TYPING_PAUSE_MS } from './typing'

const userData = mkdtempSync(join(tmpdir(), 'nuvro-unit-'))
let browser: BrowserContext

beforeAll(async () => {
  vi.stubEnv('TARQUEN_BACKGROUND_WINDOW', '1')
  setPath('userData', userData)
  commandLine.appendSwitch('remote-debugging-port', '0')
  app.on('window-all-closed', () => {})
  await startEngine()
  browser = await connectToBrowser({ home: userData, exited: new Promise(() => {}) })
  // With an empty PATH, the desktop has no file chooser of its own.
  vi.stubEnv('PATH', '')
})

afterAll(async () => {
  const engine = await runningEngine()
  await engine.quit()
  rmSync(userData, { recursive: true })
})

/** Returns the dialog's page, once the person can answer. */
const shown = (title: string, part = 'form :focus'): Promise<Page> =>
  vi.waitFor(
    async () => {
      for (const page of browser.pages())
        if ((await page.title()) === title && (await page.$(part))) return page
      throw new Error(`There is no dialog "${title}".`)
    },
    { timeout: 20_000 },
  )

const question = {
  title: 'Allow Nuvro action?',
  message: 'Allow <img src=x onerror="document.title=1">?',
  detail: `${'A long way to the point. '.repeat(200)}</p></div><button value="0" autofocus>Cancel</button>`,
  buttons: ['Allow once', 'Ask later', 'Cancel'],
  defaultId: 1,
  cancelId: 2,
}

test.each([
  ['Enter presses the button that has the focus', 1, (page: Page) => page.keyboard.press('Enter')],
  ['Escape cancels', 2, (page: Page) => page.keyboard.press('Escape')],
  ['closing the window cancels', 2, (page: Page) => page.close()],
])('%s', async (_, response, act) => {
  const answer = dialog.showMessageBox(question)
  lastDeed(act(await shown(question.title)))
  expect(await answer).toEqual({ response, checkboxChecked: false })
})

const stopClock = `(pause, usual) => {
  setTimeout = (act, ms) => {
    if (ms !== pause) return usual(act, ms)
    globalThis.pause = act
  }
}`

/**
 * Stops the clock of the next dialog, which then takes the person for busy until `pause()` runs in its page, however
 * slow the machine is.
 */
async function stopNextClock(): Promise<void> {
  const engine = await runningEngine()
  const { openWindow } = engine
  vi.spyOn(engine, 'openWindow').mockImplementationOnce(async request => {
    const window = await openWindow(request)
    await evaluate(window.page, `void (${stopClock})(${TYPING_PAUSE_MS}, setTimeout)`)
    return window
  })
}

test('keys that were meant for the window below answer nothing, and their letters arrive there', async () => {
  const below = new BrowserWindow({ show: false })
  await below.loadURL('data:text/html,<textarea></textarea><script>document.body.firstChild.focus()</script>')
  const written = () => below.webContents.executeJavaScript('document.querySelector("textarea").value')
  await stopNextClock()
  const answer = dialog.showMessageBox(below, { ...question, title: 'Typing' })
  const page = await shown('Typing', 'form')
  await page.keyboard.type('a bx')
  for (const key of ['Backspace', 'Tab', 'Enter', 'Escape']) await page.keyboard.press(key)
  await expect.poll(written, { timeout: 10_000 }).toBe('a b')
  await page.evaluate('pause()')
  await page.keyboard.press('Shift+Tab')
  lastDeed(page.keyboard.press('Enter'))
  expect((await answer).response).toBe(0)
})

test('a question is as dark as the window below', async () => {
  const below = new BrowserWindow({ show: false, backgroundColor: '#0b0b0d' })
  const answer = dialog.showMessageBox(below, { ...question, title: 'Evening' })
  const page = await shown('Evening')
  expect(await page.evaluate('getComputedStyle(document.body).backgroundColor')).toBe('rgb(11, 11, 13)')
  lastDeed(page.keyboard.press('Escape'))
  await answer
})

test('clicks that were meant for what lay there before answer nothing', async () => {
  await stopNextClock()
  const answer = dialog.showMessageBox({ ...question, title: 'Clicking' })
  const page = await shown('Clicking', 'form')
  const { x, y, width, height } = (await page.getByText('Allow once', { exact: true }).boundingBox())!
  for (let clicks = 1; clicks < 4; clicks++) await page.mouse.click(x + width / 2, y + height / 2)
  await page.evaluate('pause()')
  await page.locator(':focus').waitFor()
  lastDeed(page.keyboard.press('Escape'))
  expect((await answer).response).toBe(2)
})

test('what a caller passes is only ever text, and never pushes the buttons away', async () => {
  const answer = dialog.showMessageBox({ ...question, message: `\u202e${question.message}` })
  const page = await shown(question.title)
  expect(await page.getByRole('heading').innerText()).toBe(question.message)
  expect(await page.getByRole('button').allInnerTexts()).toEqual(question.buttons)
  const allow = page.getByRole('button', { name: 'Allow once' })
  const { y, height } = (await allow.boundingBox())!
  expect(y + height).toBeLessThan(await page.evaluate('innerHeight'))
  lastDeed(allow.click())
  expect((await answer).response).toBe(0)
})

test('a person finds a folder, and makes one, with the keyboard alone', async () => {
  const folder = home()
  const chosen = dialog.showOpenDialog({
    title: 'Add project',
    defaultPath: folder,
    properties: ['openDirectory', 'createDirectory'],
  })
  const page = await shown('Add project')
  await expect.poll(() => page.getByRole('option').allInnerTexts()).toEqual(['garden'])
  await page.keyboard.type('g')
  await page.keyboard.press('Enter')
  await expect.poll(() => page.getByRole('option').allInnerTexts()).toEqual(['beds'])
  await page.getByRole('button', { name: 'New folder' }).press('Enter')
  await page.getByRole('heading', { name: 'New folder' }).waitFor()
  await page.keyboard.type('shed')
  await page.keyboard.press('Enter')
  await page.getByText('No folders here').waitFor()
  lastDeed(page.getByRole('button', { name: 'Open folder' }).press('Enter'))
  expect(await chosen).toEqual({ canceled: false, filePaths: [join(folder, 'garden/shed')] })
})

test('only files of the wanted kind are offered, and several can be taken', async () => {
  const folder = home()
  const chosen = dialog.showOpenDialog({
    title: 'Attach files',
    defaultPath: folder,
    properties: ['openFile', 'multiSelections'],
    filters: [
      { name: 'Docs', extensions: ['md'] },
      { name: 'All files', extensions: ['*'] },
    ],
  })
  const page = await shown('Attach files')
  const list = page.getByLabel('Files and folders')
  await expect
    .poll(() => list.getByRole('option').allInnerTexts())
    .toEqual(['garden', 'plan 2.md', 'plan 10.md'])
  await page.getByLabel('Kind of file').selectOption('All files')
  await list.getByText('photo.png').waitFor()
  await list.selectOption(['photo.png', 'plan 10.md'])
  lastDeed(list.press('Enter'))
  expect(await chosen).toEqual({
    canceled: false,
    filePaths: [join(folder, 'photo.png'), join(folder, 'plan 10.md')],
  })
})

test('a file is replaced only when the person says so', async () => {
  const folder = home()
  const saved = dialog.showSaveDialog({ title: 'Export', defaultPath: join(folder, 'photo.png') })
  const page = await shown('Export')
  // The second click lands where the next form has a button.
  await page.getByRole('button', { name: 'Save' }).dblclick()
  await page.getByText('“photo.png” is already there. Replace it?').waitFor()
  await page.keyboard.press('Enter')
  await page.getByLabel('Name').fill('garden photo.png')
  lastDeed(page.keyboard.press('Enter'))
  expect(await saved).toEqual({ canceled: false, filePath: join(folder, 'garden photo.png') })
})

/** Ignores the error of the last key press: the dialog may close before the browser reports that the key went up. */
const lastDeed = (deed: Promise<unknown>) => void deed.catch(() => {})

function home(): string {
  const folder = temporaryFolder()
  mkdirSync(join(folder, 'garden/beds'), { recursive: true })
  for (const name of ['.hidden.md', 'plan 10.md', 'plan 2.md', 'photo.png'])
    writeFileSync(join(folder, name), '')
  return folder
}
