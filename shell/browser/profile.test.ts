import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../test/support/temporaryFolder'
import { prepareProfile } from './profile'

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
