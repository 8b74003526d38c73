import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { temporaryFolder } from '../../test/support/temporaryFolder'
import { earlierBrowserGone, holderOf, prepareProfile } from './profile'

test('the first window finds the place where the last one closed, and the browser keeps what it knew', () => {
  const folder = temporaryFolder()
  const preferences = join(folder, 'Default/Preferences')
  const start = () => {
    prepareProfile(folder)
    return readFileSync(preferences, 'utf8')
  }
  expect(JSON.parse(start())).toMatchObject({ translate: { enabled: false } })

  const [before, last] = [{ left: 1 }, { left: 480, top: 240, right: 1440, bottom: 960 }]
  const places = {
    '_/home/ada/': { 'config/empty': { html: last } },
    '_/home/ada/.config/empty.html': before,
  }
  writeFileSync(preferences, JSON.stringify({ zoom: 2, browser: { app_window_placement: places } }))
  const mended = {
    zoom: 2,
    browser: { app_window_placement: { '_/home/ada/.config/empty.html': last } },
    net: { network_prediction_options: 2 },
  }
  expect(JSON.parse(start())).toEqual(mended)
  expect(JSON.parse(start())).toEqual(mended)

  writeFileSync(preferences, 'cut sho')
  expect(start()).toBe('cut sho')
})

test.skipIf(process.platform === 'win32')(
  'a browser that has gone leaves no lock that another name of the computer could make a question of',
  async () => {
    const folder = temporaryFolder()
    const browser = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)', folder])
    onTestFinished(() => void browser.kill())
    symlinkSync(`earlier-name-${browser.pid}`, join(folder, 'SingletonLock'))
    await earlierBrowserGone(folder)
    expect(holderOf(folder)).toBe(browser.pid)

    const ended = once(browser, 'exit')
    browser.kill()
    await ended
    await earlierBrowserGone(folder)
    expect(holderOf(folder)).toBeUndefined()
  },
)
