import { readdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { asCloud } from '../../fakes/backend/routes/cloudEngine'
import { startFakeBackend } from '../../fakes/backend/server'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { layDemoHome } from '../../fakes/demo/home'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { fakeStudioScript } from '../../fakes/studio/musicTools'
import { startApplication } from '../../support/application'
import { takeScreenshots } from '../../support/screenshots'
import { temporaryFolder } from '../../support/temporaryFolder'

const PATIENCE = { timeout: 30_000 }

test('a person leads a campaign to its end, starts another, and then draws a bass line', async () => {
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const home = temporaryFolder()
  layDemoHome(home)
  const env = { ...fakeNuvro().env, ...fakeClaude().env, NUVRO_STUDIO_SCRIPT: fakeStudioScript }
  const { page } = await startApplication({
    home,
    env: { ...env, TARQUEN_BACKEND_URL: asCloud(backend.url) },
  })
  const app = page.locator('[data-open-app]')
  const reads = (text: string) => expect.poll(() => app.innerText(), PATIENCE).toContain(text)
  const press = (name: string | RegExp) => app.getByRole('button', { name, exact: true }).click()
  const choose = (hasText: string) => app.locator('[data-vr-choice]', { hasText }).click()
  const fileOf = (path: string) => readFileSync(join(home, path), 'utf8')
  async function reply(text: string) {
    await app.locator('[data-vr-input]:focus').waitFor()
    await page.keyboard.type(`${text}\n`)
  }

  await page.locator('[data-apps-launcher]').click()
  await page.locator('[data-app-card=zero-dizevudi]').click()
  await reads('We need you. See Your turn.')
  await app.getByRole('img', { name: '1 of 3 checks pass' }).waitFor()
  await takeScreenshots(page, 'zero-needs-you')
  await press('Yes')
  await reads('Resting after 1 mission.')

  await press(/^Engine for Ada/)
  const sheet = page.getByRole('dialog')
  await sheet.getByRole('button', { name: 'Grok' }).click()
  await sheet.getByText('ada: grok is not signed in.').waitFor()
  await sheet.getByRole('button', { name: 'Claude Code' }).click()
  await sheet.getByRole('button', { name: 'claude-opus-5-5' }).click()
  await reads('Claude Code · claude-opus-5-5')

  await press(/^★ Ada/)
  await choose('Say something else…')
  await reply('Never water at noon.')
  await press('Next')
  await choose('Yes, exactly')
  await press('That’s all for now')
  expect(fileOf('garden/nuvro/campaigns/cmp-beans/lessons.md')).toContain('Never water at noon.')

  await choose('Keep going')
  await reads('Done. The test passes.')
  await press('Got it')
  await reads('1 of 2')
  await takeScreenshots(page, 'zero-done')

  await press('New campaign')
  await choose('recipes')
  await reply('Which jam keeps longest?')
  await press('Next')
  await reads('Today 0 of 3 checks pass.')
  await press('Next')
  await choose('finish line')
  await choose('Researcher')
  await press('No guess yet')
  await choose('$20')
  await choose('Begin')
  await reads('May we change one thing at a time')

  await press('← All apps')
  await page.locator('[data-app-card=ableton]').click()
  await press('Keep in Ableton')
  await reads('Draw a line first.')
  const pad = (await app.getByRole('application').boundingBox())!
  await page.mouse.move(pad.x + 20, pad.y + 120)
  await page.mouse.down()
  await page.mouse.move(pad.x + pad.width - 20, pad.y + 60, { steps: 3 })
  await page.mouse.up()
  await app.getByLabel('Change it with words').fill('bouncy with more space')
  await press('Change')
  await press('Play')
  await app.getByRole('button', { name: 'Stop' }).waitFor()
  await press('Keep in Ableton')
  await reads('Kept on a new audio track in Ableton.')
  expect(readdirSync(join(home, 'Music/Nuvro/Drawings'))).toEqual(['take-1.wav'])

  await press('Read the open set')
  await app.getByLabel('Clip').selectOption('2')
  await press('Make a variation')
  await reads('Bass · Clip 3')
  await takeScreenshots(page, 'studio')
  rmSync(join(home, '.venvs'), { recursive: true })
  await press('Discard')
  await reads('Your local music tools are not installed.')

  await press(/^Inspiration/)
  await press('Send to the operator')
  await app.locator('[data-desk-chat=studio]').getByText('Act as my Ableton operator').first().waitFor()
  await takeScreenshots(page, 'studio-operator')
})
