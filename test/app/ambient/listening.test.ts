import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { isPidAlive } from '../../../src/lib/base/process/processIdentity'
import { fakeAmbient } from '../../fakes/ambient/fakeAmbient'
import { startFakeBackend } from '../../fakes/backend/server'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeMac } from '../../fakes/mac/fakeMac'
import { browserWithMicrophone } from '../../fakes/microphone'
import { startApplication } from '../../support/application'
import { person, signedInHome, vineyard } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'
import { temporaryFolder } from '../../support/temporaryFolder'

const PATIENCE = { timeout: 30_000 }

test('a person has the application listen, talks over its answer, judges it, and quits with the microphone on', async () => {
  const [home, mac, room, claude] = [signedInHome(), fakeMac(), fakeAmbient(), fakeClaude()]
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const app = await startApplication({
    home,
    env: {
      ...mac.env,
      ...claude.env,
      ...room.env,
      TARQUEN_AMBIENT_IN_CHAT: '1',
      TARQUEN_BACKEND_URL: backend.url,
      TARQUEN_BROWSER_BIN: browserWithMicrophone(temporaryFolder(), { isLoud: true }),
      TARQUEN_FAKE_PICK_DIRECTORY: vineyard(),
    },
  })
  const { page } = app
  const { press, chat, composer, reads } = person(page)
  const strip = page.locator('.ambient-strip')
  const stripReads = (words: string) => strip.getByText(words, { exact: true }).waitFor()
  const listening = () => room.listeners().map(({ pid }) => isPidAlive(pid))
  await press('Add a folder')
  await composer.waitFor()

  room.script({ lacks: 'uv' })
  const listen = 'Listen in the background · Nuvro answers and starts team work'
  await press(listen)
  await stripReads('Stopped · Ambient cannot find uv. Install it with: brew install uv')
  // It doesn't follow the person around.
  await press('Inbox')
  await press('New chat')
  await composer.waitFor()
  expect(await strip.count()).toBe(0)
  await press(listen)
  await stripReads('Stopped · Ambient cannot find uv. Install it with: brew install uv')
  await takeScreenshots(page, 'ambient-failed')
  await press('Background listening options')
  await page.getByRole('menuitem', { name: 'Microphone, wake words and more' }).click()
  await page.getByRole('textbox', { name: 'Wake words' }).fill('oak')
  await takeScreenshots(page, 'ambient-settings')
  await page.keyboard.press('Escape')
  room.script({})
  await press('Retry')
  await stripReads('Listening · speak to interrupt')

  mac.answer('osascript', { when: '-- pause', stdout: 'https://video.example/watch' })
  room.hear('Pause the video.')
  await page.getByRole('button', { name: 'Undo', exact: true }).dblclick()
  await reads("paused YouTube (undone) · heard 'Pause the video.'")
  expect(await chat.getByRole('alert').allInnerTexts()).toEqual([])

  // Left alone, the answer would take minutes.
  mac.answer('say', { hangs: true })
  // It is cut off sooner than a locator looks again.
  const speaking = page.evaluate(`new Promise(seen => {
    const words = document.querySelector('.ambient-strip p')
    const look = () => words.textContent === 'Speaking · speak to interrupt' && seen()
    new MutationObserver(look).observe(words, { subtree: true, childList: true, characterData: true })
  })`)
  room.hear('Oak, what time is it?')
  await speaking
  await stripReads('Listening · speak to interrupt')
  const { dir } = await app.inPage(tarquen => tarquen.nightModeStatus())
  const interruptedAt = () => JSON.parse(readFileSync(join(dir!, 'speech-gate.json'), 'utf8')).interruptedAt
  await expect.poll(interruptedAt, PATIENCE).toBeGreaterThan(0)
  await chat.getByText('It is a quarter past nine.').last().waitFor()

  await press('Used')
  await page.getByRole('button', { name: 'Used', exact: true, pressed: true }).waitFor()
  await page.reload()
  await page.getByRole('button', { name: 'Used', exact: true, pressed: true }).waitFor()
  await stripReads('Listening · speak to interrupt')

  await press('You missed one')
  await page.keyboard.type('Water the vines')
  await page.keyboard.press('Enter')
  await chat.getByText('Saved.').waitFor()

  await press('Background listening options')
  await takeScreenshots(page, 'ambient-style')
  await page.getByRole('menuitemradio', { name: /^Night/ }).click()
  await stripReads('Listening')
  await reads('Night mode')
  await expect.poll(listening, PATIENCE).toEqual([false, true])
  await press('Transcript')
  await page.locator('[contenteditable]').getByText('Oak, what time is it?').waitFor()

  await app.quit()
  await expect.poll(listening, PATIENCE).toEqual([false, false])
})
