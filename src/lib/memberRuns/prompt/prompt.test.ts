import { execSync } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { gitProject } from '../../../../test/support/gitProject'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { type BootPromptFacts, composeBootPrompt } from './bootPrompt'
import { memberCloudPromptLines } from './cloudLines'

const promptOf = (facts: Partial<BootPromptFacts>) =>
  composeBootPrompt({ member: 'ada', sourceRoot: '/garden', ...facts })

test.each<[Partial<BootPromptFacts>, string, RegExp]>([
  [{}, 'A fresh isolated checkout', /\n\n|Active goal|cut off after/],
  [{ wallSeconds: 119.6, keepWorking: true }, 'cut off after 120 seconds.', /ONE bounded/],
  [
    { wallSeconds: 900, scoreGated: true },
    'cut off after about 15 minutes.',
    /commits and pushes are already|Commit or save|[Cc]laim (?:the|an)|nuvro task (?:ready|review <|note)|Record the branch/,
  ],
  [{ handoff: { id: '', from: 'bo', ask: 'Dig\nWeed' } }, '\n> Dig\n> Weed\n', /feedback\.md/],
])('a prompt for %j', (facts, told, untold) => {
  expect(promptOf(facts)).toContain(told)
  expect(promptOf(facts)).not.toMatch(untold)
})

test('its commands reach a project of any name', () => {
  const sourceRoot = join(temporaryFolder(), "Ann's $HOME")
  mkdirSync(sourceRoot)
  const [, cd] = /\((cd .*) && nuvro \.\.\.\)/.exec(promptOf({ sourceRoot })) ?? []
  expect(execSync(`${cd} && pwd`, { encoding: 'utf8' })).toBe(`${sourceRoot}\n`)
})

test('only a linked member is told of a cloud computer', async () => {
  const { root } = gitProject({ 'nuvro/team/ada/MEMBER.md': '---\ncloud: roses\n---\n' })
  expect((await memberCloudPromptLines('ada', root, '/cloud.js'))[0]).toContain('the business "roses"')
  expect(await memberCloudPromptLines('bo', root, '/cloud.js')).toEqual([])
})
