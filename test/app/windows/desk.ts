/** A person's computer with a screen of a given size, on which the application can be started again and again. */
import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import type { SavedWindow } from '../../../src/lib/windows/layout/layoutFile'
import { startApplication } from '../../support/application'
import { isHost } from '../../support/connect'
import { openDisplay, pressKey, shownWindows } from '../../support/display'
import { temporaryFolder } from '../../support/temporaryFolder'
import { writtenChat } from '../../support/writtenChat'

export const PATIENT = { timeout: 60_000 }

/** It has one project, "vineyard", with the chats "Frost" and "Barrels". */
export async function desk(width: number, height: number, { barHeight = 0 } = {}) {
  const display = await openDisplay(`${width}x${height}`)
  onTestFinished(display.close)
  const run = (program: string, ...args: (string | number)[]) =>
    execFileSync(program, args.map(String), { encoding: 'utf8', env: { ...process.env, ...display.env } })
  await expect.poll(() => run('xprop', '-root', '_NET_WORKAREA'), PATIENT).toContain('=')
  const workArea = [0, barHeight, width, height - barHeight].join()
  run('xprop', '-root', '-f', '_NET_WORKAREA', '32c', '-set', '_NET_WORKAREA', workArea)

  const home = temporaryFolder()
  const layoutFile = join(home, 'data/window-layout.json')
  const write = (file: string, content: unknown) => {
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, JSON.stringify(content))
  }
  const project = { id: 'vineyard', name: 'vineyard', kind: 'local', path: temporaryFolder(), addedAt: 1 }
  write(join(home, '.tarquen/projects.json'), [project])
  for (const id of ['Frost', 'Barrels'])
    write(join(home, `.tarquen/threads/vineyard/${id}.json`), {
      ...writtenChat,
      id,
      title: id,
      projectId: project.id,
    })

  const xdotool = (...args: (string | number)[]) => run('xdotool', ...args).trim()
  const options = { home, env: { ...display.env, TARQUEN_USER_DATA_DIR: dirname(layoutFile) } }
  return {
    options,
    start: () => startApplication(options),
    shown: () => shownWindows(display),
    save: (windows: unknown[]) => write(layoutFile, { version: 1, windows }),
    saved: (): SavedWindow[] => JSON.parse(readFileSync(layoutFile, 'utf8')).windows,
    press: (key: string) => pressKey(display, key),
    xdotool,
    frontTitle: () => xdotool('getactivewindow', 'getwindowname').replace('\u2060', ''),

    /** Chooses in the Window menu of the window in front, with the keys that lead from its first item. */
    async inWindowMenu(page: Page, ...keys: string[]) {
      await hearsKeys(page)
      pressKey(display, 'F10')
      await expect.poll(() => pagesHaveKeyboard(page), PATIENT).toContain(false)
      for (const key of ['w', 'Right', ...keys, 'Return']) pressKey(display, key)
    },
  }
}

/** Waits until the windows hear keys: one that has just opened doesn't, and a person hasn't seen it yet either. */
export async function hearsKeys(page: Page): Promise<void> {
  await page.getByRole('textbox', { name: 'Message' }).waitFor()
  await expect.poll(() => pagesHaveKeyboard(page), PATIENT).not.toContain(false)
}

function pagesHaveKeyboard(page: Page): Promise<boolean[]> {
  const hosts = page.context().pages().filter(isHost)
  return Promise.all(
    hosts.map(host => host.evaluate<boolean>(`document.activeElement.matches('controlledframe')`)),
  )
}

export const tabsOf = (page: Page) => page.locator('[data-chrome-tab]').allInnerTexts()

export const openChat = (page: Page, title: string) =>
  page.getByRole('navigation', { name: 'Projects and chats' }).getByText(title, { exact: true }).click()

/** Of the page's process, which the browser tells nowhere else. */
export async function processOf(page: Page): Promise<number> {
  const browser = await page.context().newCDPSession(page)
  await browser.send('DOM.enable')
  return Number.parseInt((await browser.send('DOM.performSearch', { query: 'none' })).searchId, 10)
}
