import { execSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeAcp } from '../../fakes/acp/fakeAcp'
import { registrySummary, workspaceReceipts } from '../../fakes/acp/workspaceReceipts'
import { fakeCodex } from '../../fakes/codex/fakeCodex'
import { launchForTest, startApplication } from '../../support/application'
import { answerQuestion, person, vineyard } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'
import { showAllSurfaces } from '../../support/surfaces'
import { temporaryFolder } from '../../support/temporaryFolder'

test('a proved agent is approved and answers, and Codex improves the project once', async () => {
  const [folder, elsewhere, agents] = [vineyard(), temporaryFolder(), fakeAcp()]
  for (const [file, receipt] of Object.entries({ ...workspaceReceipts, 'summary.json': registrySummary })) {
    mkdirSync(dirname(join(folder, file)), { recursive: true })
    writeFileSync(join(folder, file), JSON.stringify(receipt))
  }
  execSync(
    'git init -q; git add summary.json; git -c user.name=Ada -c user.email=a@example.com commit -m a',
    { cwd: folder },
  )
  const { page, inPage, otherWindow } = await startApplication({
    env: {
      ...agents.env,
      ...fakeCodex().env,
      TARQUEN_FAKE_PICK_DIRECTORY: folder,
      TARQUEN_ACP_REGISTRY_CACHE: join(folder, 'summary.json'),
      TARQUEN_ACP_REGISTRY_SPROUT_CMD: agents.env.TARQUEN_DEVIN_BIN,
      TARQUEN_SHOW_INTERNAL_RECEIPTS: '1',
      TMPDIR: elsewhere,
    },
  })
  const { composer, press, reads, say } = person(page)
  const settings = page.getByRole('dialog', { name: 'Settings' })
  async function allow() {
    await answerQuestion(await otherWindow('Allow Nuvro action?'), 'Allow once')
  }
  await press('Add a folder')
  await composer.waitFor()

  const stranger = await inPage((tarquen, cwd) => tarquen.refreshAcpProductExposure({ cwd }), elsewhere)
  expect(stranger).toEqual({ ok: false, error: 'project not approved' })
  await showAllSurfaces(page)
  await page.getByText('Engines', { exact: true }).click()
  await page.getByText('live proved').waitFor()
  await press('Refresh')
  await allow()
  await page.getByText('just now').waitFor()
  await takeScreenshots(page, 'gates-engines')
  expect(await page.getByRole('region', { name: 'Engines' }).getByRole('alert').count()).toBe(0)
  expect(await inPage((tarquen, cwd) => tarquen.getAcpConnectionStatus(cwd), folder)).toMatchObject({
    testNow: { ok: true, counts: { liveTurns: 3 } },
  })
  await press('New chat')

  await page.keyboard.press('Control+,')
  await press('Offer in chats')
  await settings.getByText('Offered in this project’s chats').waitFor()
  await press('Improve once')
  await allow()
  await settings.getByText('A change is ready for review').waitFor()
  await settings.getByText('tarquen-local-codex-improve-').scrollIntoViewIfNeeded()
  await takeScreenshots(page, 'gates-settings')
  expect(readdirSync(join(folder, 'nuvro/runs'))).toEqual([expect.stringMatching(/^local-codex-improve-/)])
  expect(existsSync(join(folder, 'IMPROVED.md'))).toBe(false)
  const { localCodex } = await inPage(tarquen => tarquen.getImprovementStatus())
  expect(localCodex).toMatchObject({ status: 'candidate_ready', model: 'gpt-6-astra', filesChanged: 1 })

  await page.keyboard.press('Escape')
  await press('Engine:')
  await page.getByRole('menuitemradio', { name: 'Sprout' }).click()
  await page.getByRole('button', { name: 'Engine: Sprout' }).waitFor()
  await say('hello')
  await reads('You said: hello')
})

test('without receipts the guide trusts nothing, and says so in its file too', async () => {
  const state = temporaryFolder()
  const guide = launchForTest({
    script: 'scripts/acp-test-now.js',
    args: ['--json', '--state-dir', state, '--output'],
  })
  expect(await guide.exited).toBe(1)
  expect(JSON.parse(guide.printed.out)).toMatchObject({ counts: { trustFailures: 9 }, quickLiveTest: null })
  expect(readdirSync(state)).toEqual(['acp-test-now.json'])
})

test('the search that Cursor is told of finds the best skill', async () => {
  const home = temporaryFolder()
  for (const [name, description] of Object.entries({
    beds: 'Water them',
    watering: 'A plan',
    seeds: 'Sort them',
  })) {
    mkdirSync(join(home, '.nuvro/skills', name), { recursive: true })
    writeFileSync(join(home, '.nuvro/skills', name, 'SKILL.md'), `---\ndescription: ${description}\n---\n`)
  }
  const args = ['--search', 'water', '--limit', '3', '--json']
  const search = launchForTest({ home, cwd: home, script: 'scripts/cursor-nuvro-skills.js', args })
  expect(await search.exited).toBe(0)
  expect(JSON.parse(search.printed.out).skills).toMatchObject([{ name: 'watering' }, { name: 'beds' }])
})
