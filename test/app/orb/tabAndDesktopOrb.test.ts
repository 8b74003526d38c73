import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startFakeBackend } from '../../fakes/backend/server'
import { signInOf } from '../../fakes/backend/tokens'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeCodex } from '../../fakes/codex/fakeCodex'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { startApplication } from '../../support/application'
import { gitProject } from '../../support/gitProject'
import { answerQuestion } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'
import { showAllSurfaces } from '../../support/surfaces'

test('a person opens the orb of a project, then hands a job to a teammate here and one in the cloud', async () => {
  const { root, project } = gitProject({
    'nuvro/team/ava/MEMBER.md': '# Ava\n',
    'now.md': 'The beans are dry.\n',
  })
  const [tool, claude, backend] = [fakeNuvro(), fakeClaude(), await startFakeBackend()]
  onTestFinished(backend.close)
  const app = await startApplication({
    env: {
      ...tool.env,
      ...claude.env,
      ...fakeCodex().env,
      TARQUEN_BACKEND_URL: backend.url,
      TARQUEN_FAKE_PICK_DIRECTORY: root,
    },
  })
  const { page } = app
  const button = (name: string) => page.getByRole('button', { name, exact: true }).first()
  await button('Add a folder').click()

  // The tab says why it can't start, and then shows the tool's page.
  tool.fail({ 'gm phone': 'refuses' })
  await button('Orb').click()
  await page.getByText("The orb couldn't start: nuvro:").waitFor()
  tool.fail({})
  await button('Try again').click()
  const orb = await app.otherWindow("The orb's page")
  const { width, height } = (await page.getByRole('region', { name: 'Orb' }).boundingBox())!
  await expect
    .poll(() => orb.evaluate('[innerWidth, innerHeight]'))
    .toEqual([Math.round(width), Math.round(height)])
  expect(await app.inPage((tarquen, path) => tarquen.orbOpen(path), root)).toEqual({ ok: true, reused: true })

  // It has no bridge, reaches nothing else, and a link leaves only after a question.
  const reaches = (url: string) =>
    orb.evaluate(`fetch('${url}', { mode: 'no-cors' }).then(() => true, () => false)`)
  expect([await reaches('/state'), await reaches(`${backend.url}/api/health`)]).toEqual([true, false])
  expect(await orb.evaluate('typeof tarquen')).toBe('undefined')
  await orb.evaluate("document.querySelector('a').click()")
  const question = await app.otherWindow('Orb')
  await question.getByText('Open example.org in your browser?').waitFor()
  await answerQuestion(question, 'Cancel')

  // Signed out, the desktop orb works on this Mac. Its opening turn proposes nothing.
  await button('Orb').click({ modifiers: ['Alt'] })
  await page.getByText('Sign in to choose a cloud computer.').waitFor()
  await button('Use This Mac').click()
  await button('Water the beans').waitFor()
  expect(await button('Approve').count()).toBe(0)
  expect(claude.calls().at(-1)).toMatchObject({
    args: expect.arrayContaining(['plan']),
    message: expect.stringContaining('now.md: The beans are dry.'),
  })
  await button('Water the beans').click()
  await button('Approve').click()
  await answerQuestion(await app.otherWindow('Allow Nuvro action?'), 'Allow once')
  const jobs = page.getByRole('list', { name: 'Jobs' })
  await jobs.getByText(/Summary: I wrote what I found/).waitFor({ timeout: 60_000 })
  expect(project.run('log', '--all', '--format=%s')).toContain('Note: Water the beans')

  mkdirSync(join(app.home, '.nuvro'), { recursive: true })
  writeFileSync(join(app.home, '.nuvro/credentials.json'), JSON.stringify(signInOf('ann')))
  const refusal = async () => (await app.inPage(tarquen => tarquen.desktopOrbCloud({ action: 'load' }))).error
  await expect.poll(refusal, { timeout: 20_000 }).not.toMatch('Sign in')
  await button('Cloud').click()
  await page.getByLabel('Cloud workspace').selectOption('Acme')
  await page.getByText('Runs in the cloud on Acme.').waitFor()
  await button('Mend the fence').click()
  await button('Approve').click()
  await jobs.getByText('Completed task').waitFor()
  await jobs.getByText('gardener: Mend the fence today').waitFor()

  // The plain stage, where it is switched on, begins a chat with the person's words.
  await showAllSurfaces(page)
  await button('Orb').waitFor()
  await page.keyboard.press('Control+k')
  const palette = page.getByRole('dialog')
  await palette.locator('input').fill('Orb stage')
  await palette.getByText('Orb stage').first().waitFor()
  await page.keyboard.press('Enter')
  await page.getByLabel('Say it your way').fill('Count the seeds')
  await takeScreenshots(page, 'orb-view')
  await page.keyboard.press('Enter')
  await page.getByRole('textbox', { name: 'Message' }).waitFor()
  await page.getByRole('main').getByText('Count the seeds').first().waitFor()
})
