import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { startApplication } from '../../support/application'
import { writeTree } from '../../support/cloudFolders/trees'
import { gitProject } from '../../support/gitProject'
import { answerQuestion, person } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'
import { temporaryFolder } from '../../support/temporaryFolder'

test('an engine starts a teammate only when the person allows it, and its chat hears of the result', async () => {
  const { path } = gitProject({ 'nuvro/team/scout/MEMBER.md': '# Scout\n' }).project
  const home = temporaryFolder()
  writeTree(home, {
    '.tarquen/projects.json': JSON.stringify([{ id: 'p1', name: 'garden', kind: 'local', path, addedAt: 1 }]),
  })
  const claude = fakeClaude()
  const app = await startApplication({ home, env: { ...claude.env, ...fakeNuvro().env } })
  const { chat, press, say } = person(app.page)
  const handoffs = join(path, '.nuvro/state/member-handoffs')

  await say('hands scout: Count the seeds')
  const question = await app.otherWindow('Allow Nuvro action?')
  expect(await question.getByRole('heading').innerText()).toBe('Let Scout start on this by itself?')
  expect(await question.locator('p').innerText()).toContain(`${path}\n\nCount the seeds`)
  await takeScreenshots(question, 'handoff-question')
  await answerQuestion(question, 'Cancel')
  await chat.getByText('The person said no, so nothing was done.').waitFor()
  expect(existsSync(handoffs)).toBe(false)

  // With the reply, its question goes.
  await say('hands scout: Count the seeds')
  const withdrawn = await app.otherWindow('Allow Nuvro action?')
  await press('Stop')
  await expect.poll(() => withdrawn.isClosed(), { timeout: 30_000 }).toBe(true)
  expect(existsSync(handoffs)).toBe(false)

  await say('hands scout: Count the seeds')
  await answerQuestion(await app.otherWindow('Allow Nuvro action?'), 'Allow once')
  await chat.getByText('scout started on it.').waitFor({ timeout: 60_000 })
  await chat.getByText(/^scout (finished|could not finish) your handoff/).waitFor({ timeout: 90_000 })
})
