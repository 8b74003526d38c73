import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../test/support/temporaryFolder'
import { removeDesktopIcon } from './desktopIcon'
import { APP_ID } from './hostApp'

test.runIf(process.platform === 'linux')('the nameless icon goes from a desktop of any name', async () => {
  const home = temporaryFolder()
  vi.stubEnv('HOME', home)
  vi.stubEnv('XDG_CONFIG_HOME', '')
  for (const folder of ['.config', 'Desktop', 'Mein "Tisch"']) mkdirSync(join(home, folder))
  const icon = `chrome-${APP_ID}-Default.desktop`
  for (const folder of ['Desktop', 'Mein "Tisch"']) writeFileSync(join(home, folder, icon), '')

  await removeDesktopIcon()
  expect(readdirSync(join(home, 'Desktop'))).toEqual([])

  writeFileSync(
    join(home, '.config/user-dirs.dirs'),
    '# Made by xdg\nXDG_DESKTOP_DIR="$HOME/Mein \\"Tisch\\""\n',
  )
  await removeDesktopIcon()
  expect(readdirSync(join(home, 'Mein "Tisch"'))).toEqual([])
})
