import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeCodex } from '../../fakes/codex/fakeCodex'
import { startApplication } from '../../support/application'
import { person, vineyard } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'

test('a line from a terminal opens a teammate’s desk, and the talk that follows is mirrored', async () => {
  const folder = vineyard()
  const member = join(folder, 'nuvro/team/scout')
  mkdirSync(member, { recursive: true })
  writeFileSync(join(member, 'MEMBER.md'), '# Scout\n')
  writeFileSync(join(member, 'chat-inbox.jsonl'), '{"text":"The samples are back."}\n')
  const { page } = await startApplication({
    env: { ...fakeCodex().env, TARQUEN_FAKE_PICK_DIRECTORY: folder },
  })
  const { list, press, reads, say } = person(page)
  await press('Add a folder')

  await list.getByText('vineyard', { exact: true }).click()
  await list.getByText('Working with Scout').waitFor({ timeout: 60_000 })
  await press('Expand Team')
  await list.getByText(/^scout$/i).click()
  await reads('from terminal')
  await say('What do they show?')
  await expect
    .poll(() => readFileSync(join(member, 'chat.md'), 'utf8'), { timeout: 30_000 })
    .toMatch(/The samples are back\.\n\n## You · .*\n\nWhat do they show\?\n\n## Working with Scout/)
  await takeScreenshots(page, 'member-desk')

  // What is typed counts as soon as the person goes on, also by a key.
  await press('Settings of scout')
  await page.getByLabel('Daily spend limit in US dollars').fill('0')
  await page.keyboard.press('Control+t')
  await expect
    .poll(() => readFileSync(join(folder, '.nuvro/state/member-loops.json'), 'utf8'), { timeout: 30_000 })
    .toContain('"dailyCapUsd": 0')
})
