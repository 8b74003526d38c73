import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startFakeBackend } from '../../fakes/backend/server'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeCodex } from '../../fakes/codex/fakeCodex'
import { startFakeMuse } from '../../fakes/muse/fakeMuse'
import { openVineyard, person } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'

test('the picker offers what the engines and the backend list, and a chat moves on to Muse', async () => {
  const [backend, muse, codex] = [await startFakeBackend(), await startFakeMuse(), fakeCodex()]
  onTestFinished(backend.close)
  onTestFinished(muse.close)
  const { page, inPage, home } = await openVineyard({
    env: {
      ...fakeClaude().env,
      ...codex.env,
      MODEL_API_KEY: 'key',
      TARQUEN_MUSE_URL: muse.url,
      TARQUEN_MODEL_CATALOG_URL: `${backend.url}/api/desktop/models`,
    },
  })
  const { press, reads, say } = person(page)
  const row = (name: string | RegExp) => page.getByRole('menuitemradio', { name, exact: true })
  async function choose(name: string | RegExp) {
    await press('Engine:')
    await row(name).click()
  }
  const savedEngine = () =>
    inPage(async tarquen => (await tarquen.listThreads((await tarquen.listProjects())[0]!.id))[0]?.backend)

  await expect
    .poll(() => existsSync(join(home, '.tarquen/models-cache.json')), { timeout: 30_000 })
    .toBe(true)
  expect(codex.methods(), 'the refresh after the start asks no account').toEqual([])
  // What the window sees first is never new, however much of the first refresh that holds.
  await page.waitForFunction(`localStorage.getItem('tarquen:seen-models:v1')`)
  await inPage(tarquen => tarquen.refreshModelCatalog())
  await press('Engine:')
  await row(/^Opus 6/).waitFor()
  await takeScreenshots(page, 'catalog-picker')
  await row('Codex').click()
  await choose(/^Codex Mini\s*New$/)
  await say('hello')
  await reads('You said: hello')
  expect(codex.asked('thread/start')).toMatchObject({ model: 'codex-mini' })

  await choose('Muse')
  await expect.poll(savedEngine).toBe('muse')
  await page.reload()
  await page.getByRole('button', { name: 'Engine: Muse' }).waitFor()
  await say('Grüße')
  await expect.poll(() => JSON.stringify(muse.asked)).toContain('Grüße')
  await page
    .getByRole('main')
    .getByText(/^You said: .*Grüße/s)
    .waitFor()
  await takeScreenshots(page, 'catalog-muse')
})
