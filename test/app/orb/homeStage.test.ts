import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { startApplication } from '../../support/application'
import { gitProject } from '../../support/gitProject'
import { answerQuestion } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'

test('the orb greets, answers from the keyboard, and keeps an answer that comes while the person types', async () => {
  const { root } = gitProject({
    'nuvro/runs/member-operate-ava-2025-01-01T00-00-00-000Z.json': JSON.stringify({
      member: 'ava',
      status: 'done',
      useful_change: true,
      repo_sync: { held: true, hold_reason: 'merge conflict' },
    }),
  })
  const claude = fakeClaude()
  const app = await startApplication({
    env: { ...claude.env, ...fakeNuvro().env, TARQUEN_FAKE_PICK_DIRECTORY: root },
  })
  const { page } = app
  const button = (name: string) => page.getByRole('button', { name, exact: true }).first()
  const stage = page.getByRole('region', { name: 'Dovuvuru', exact: true })
  const shows = (text: string) => stage.getByText(text).first().waitFor()
  const move = (name: RegExp) => stage.getByRole('list', { name: 'Next moves' }).getByRole('button', { name })
  const moving = () => stage.evaluate(element => element.getAnimations({ subtree: true }).length)
  await button('Add a folder').click()
  await button('Views').click()
  await button('Dovuvuru').click()
  await shows('Quiet workspace. Nothing is mid-flight.')
  await shows('done · held — merge conflict')
  // Until then, the project has no team that could be quiet.
  await expect.poll(() => app.telemetry('feed_setup')).toHaveLength(1)
  await takeScreenshots(page, 'orb-greeting')

  await page.keyboard.press('1')
  await shows('All quiet. Nobody is running and nothing has happened today.')
  await page.keyboard.press('2')
  await shows('matters most today.')
  expect(readFileSync(join(root, 'now.md'), 'utf8')).toMatch(/orb: plan today · [\d-]{10}\n$/)

  await move(/wait next step/).click()
  await page.keyboard.type('and the kale?')
  claude.enough()
  await shows('wait is ready')
  expect(await stage.getByRole('textbox').inputValue()).toBe('and the kale?')
  await takeScreenshots(page, 'orb-parked')

  await page.reload()
  await shows('One answer came back while you were away.')
  await page.keyboard.press('1')
  await move(/^1 go/).waitFor()

  await page.keyboard.press('Escape')
  await button('Open the dialogue').waitFor()
  await takeScreenshots(page, 'orb-folded')
  expect(await moving()).toBeGreaterThan(0)
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await expect.poll(moving).toBe(0)
  await page.keyboard.press('Enter')
  await button('Fold the dialogue').waitFor()

  await stage.getByRole('switch').click()
  await answerQuestion(await app.otherWindow('Allow Nuvro action?'), 'Allow once')
  await stage.getByRole('switch', { checked: true, disabled: false }).click()
  await shows('loop off')
  expect(await stage.getByText('status check').count(), 'looking leaves no receipts').toBe(0)

  await button('set up').click()
  await button('Set up').click()
  await stage
    .locator('.orb-stage-path')
    .getByText(/\/dovuvuru$/)
    .waitFor()
})
