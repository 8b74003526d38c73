import { expect, onTestFinished, test } from 'vitest'
import { startFakeBackend } from '../../fakes/backend/server'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { startApplication } from '../../support/application'
import { hasRealEngine } from '../../support/hasRealEngine'
import { person } from '../../support/person'
import { temporaryFolder } from '../../support/temporaryFolder'

test.skipIf(hasRealEngine)(
  'whoever installs an engine after the first meeting is answered by it',
  async () => {
    const backend = await startFakeBackend()
    onTestFinished(backend.close)
    const home = temporaryFolder()
    const env = { TARQUEN_BACKEND_URL: backend.url, TARQUEN_APP_URL: backend.url }
    const newcomer = await startApplication({ home, env })
    const { page } = newcomer
    const { chat, list, press, reads, say } = person(page)
    await page.getByRole('textbox', { name: 'Your answer' }).fill('Ann')
    await page.keyboard.press('Enter')
    await chat.getByText('No engine is ready').waitFor()
    await press('I lead a team')
    await reads('Step 3 of 3')
    await say('Plan the harvest')
    await chat.getByRole('button', { name: 'Skip' }).waitFor()
    await press('New chat')
    await say('Will it rain?')
    await chat.getByText('Got it. I queued that.').waitFor()

    // Only one message waits for the sign-in. What was said here stays, and can be sent later.
    await list.getByText('First meeting').click()
    await press('Skip')
    await page.getByText('already waiting for it').waitFor()
    await page.keyboard.press('Escape')
    await chat.getByRole('button', { name: 'Skip' }).waitFor()
    expect(await chat.innerText()).toContain('Plan the harvest')
    await newcomer.quit()

    const later = person((await startApplication({ home, env: { ...env, ...fakeClaude().env } })).page)
    await later.press('New chat')
    await later.say('And tomorrow?')
    await later.reads('You said: And tomorrow?')
  },
)
