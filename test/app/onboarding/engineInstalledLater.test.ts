import { mkdirSync, rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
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
    const { TARQUEN_CLAUDE_BIN: claude, ...env } = fakeClaude().env
    const { page } = await startApplication({
      home,
      env: {
        ...env,
        TARQUEN_BACKEND_URL: backend.url,
        TARQUEN_APP_URL: backend.url,
        TARQUEN_CLI_READINESS_CACHE_MS: '1',
      },
    })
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

    mkdirSync(join(home, '.local/bin'), { recursive: true })
    symlinkSync(claude, join(home, '.local/bin/claude'))
    await page.evaluate(`window.dispatchEvent(new Event('focus'))`)
    await list.getByText('Will it rain?').click()
    await chat.getByRole('button', { name: 'Engine' }).getByText('Claude').waitFor()
    await say('And now?')
    await reads('You said: And now?')
    await press('New chat')
    await say('And tomorrow?')
    await reads('You said: And tomorrow?')

    // From now on, they hear what is wrong with it: no other takes its place.
    rmSync(join(home, '.local/bin/claude'))
    await page.keyboard.press('Control+,')
    await press('Computer')
    await page.locator('[data-bootstrap-tool="claude"]').getByRole('button', { name: 'Install' }).waitFor()
    await page.keyboard.press('Escape')
    await say('And then?')
    await chat.getByText('Claude could not finish. Install Claude').waitFor()
  },
)
