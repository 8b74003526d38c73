import { setTimeout as sleep } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from '../test/support/temporaryFolder'
import { clipboard } from './clipboard'
import { commandLine } from './commandLine'
import { nativeTheme } from './nativeTheme'
import { setPath } from './paths'
import { screen } from './screen'
import { runningEngine, startEngine } from './startEngine'

test('once the browser stands, the displays, the look of the system and the clipboard are there', async () => {
  vi.stubEnv('TARQUEN_BACKGROUND_WINDOW', '1')
  setPath('userData', temporaryFolder())
  commandLine.appendSwitch('force-dark-mode')
  await startEngine()
  const engine = await runningEngine()
  onTestFinished(() => engine.quit())

  expect(screen.getPrimaryDisplay()).toMatchObject({ bounds: { x: 0, y: 0 }, scaleFactor: 1 })
  expect(nativeTheme.shouldUseDarkColors).toBe(true)

  // Without any window the browser refuses the clipboard, but not for good.
  await (await engine.openWindow()).close()
  await sleep(1500)
  await clipboard.writeText('too early').catch(() => {})
  await engine.openWindow()

  const text = 'first "line"\r\n\u2028 $(second) ü\n'
  await clipboard.writeText(text)
  expect(await Promise.all([clipboard.readText(), clipboard.readText()])).toEqual([text, text])
})
