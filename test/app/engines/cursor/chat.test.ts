import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startFakeBackend } from '../../../fakes/backend/server'
import { signInOf } from '../../../fakes/backend/tokens'
import { fakeNuvro } from '../../../fakes/nuvro/fakeNuvro'
import { openVineyard, person } from '../../../support/person'
import { takeScreenshots } from '../../../support/screenshots'
import { temporaryFolder } from '../../../support/temporaryFolder'
import { writeSkill } from '../../../support/writeSkill'

test('a chat on Cursor brings its past and its hints along, and every run is reported', async ({
  onTestFinished,
}) => {
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const skills = temporaryFolder()
  writeSkill(join(skills, 'prune'), 'description: Cut the vines back')
  const log = join(temporaryFolder(), 'prompts.jsonl')
  const { page } = await openVineyard({
    env: {
      ...fakeNuvro().env,
      TARQUEN_AUTH_TOKEN: signInOf('ann').token,
      TARQUEN_BACKEND_URL: backend.url,
      TARQUEN_CURSOR_BACKEND_URL: backend.url,
      TARQUEN_FAKE_CURSOR_SDK: '1',
      TARQUEN_FAKE_CURSOR_PROMPT_LOG: log,
      CURSOR_NUVRO_SKILL_ROOTS: skills,
    },
  })
  const { chat, press, reads, say } = person(page)
  const reports = () => backend.requests.filter(({ route }) => route === 'POST /api/cursor/runs/complete')

  await press('Engine:')
  await takeScreenshots(page, 'cursor-picker')
  await page.getByRole('menuitemradio', { name: 'Cursor', exact: true }).click()
  await page.getByRole('button', { name: 'Engine: Cursor' }).waitFor()
  await say('hello')
  await reads('FAKE_CURSOR_OK')
  await say('which skill should I use?')
  await chat.getByText('FAKE_CURSOR_OK').nth(1).waitFor()
  await expect.poll(reports).toMatchObject(Array(2).fill({ body: { status: 'finished' } }))

  const { prompt } = JSON.parse(readFileSync(log, 'utf8').trim().split('\n').at(-1) ?? '')
  // The tool adds its own skills only when it answers within a few seconds.
  expect(prompt).toMatch(/^# Nuvro Tool Router\n.*- Skills now: prune\b/s)
  expect(prompt).toMatch(/User: hello\n\nAssistant: FAKE_CURSOR_OK\n.*which skill should I use\?$/s)
  expect(prompt.match(/User: hello/g)).toHaveLength(1)
  await takeScreenshots(page, 'cursor-chat')
})
