import { expect, test } from 'vitest'
import { gitProject } from '../../../../../test/support/gitProject'
import { currentClaudeModelId } from '../../../engines/claude/claudeModels'
import { type BrainSources, resolveBrain } from './brain'
import { readCommandLine } from './commandLine'
import { readMemberFrontmatterConfig, rosterPickForMember } from './memberDefaults'
import { readOptions } from './options'

const lineOf = (words: string) => readCommandLine(words.split(' '))
const retired = 'claude-sonnet-5'

test.each([
  ['ada --max-wall 60', 'ada', 60],
  ['--json ada --max-wall abc', 'score-coach', 900],
  ['--member=bo ada --keep-working --max-wall 0', 'ada', 21_600],
  ['ada --member bo --max-wall', 'bo', 900],
])('%s', (words, member, wall) => {
  expect([lineOf(words).member, readOptions(lineOf(words), {}).maxWallSeconds]).toEqual([member, wall])
})

test.each<[string, Partial<BrainSources>, object, string]>([
  [
    'ada',
    { frontMatter: { model: retired } },
    { agent: 'claude', model: currentClaudeModelId(retired) },
    'pin',
  ],
  ['ada --keep-working', { frontMatter: { model: retired } }, { model: retired }, 'pin'],
  ['ada --live-proof', { env: { TARQUEN_MEMBER_OPERATE_AGENT: 'grok' } }, { agent: 'codex' }, 'pin'],
  ['ada --agent Antigravity', {}, { agent: 'agy', model: null, modelSource: 'default' }, 'pin'],
  [
    'ada --agent other --model swe-2',
    {},
    { agent: 'codex', codexModel: 'gpt-5.6-sol', devinModel: 'swe-2-max' },
    'pin',
  ],
  ['ada', { askRoster: () => null }, { agent: 'claude', model: null, modelSource: 'default' }, 'default'],
  ['ada --model gpt-7', {}, { agent: 'codex', codexModel: 'gpt-7' }, 'pin'],
  ['ada --model bad!', {}, { codexModel: 'gpt-7', codexEffort: 'low', modelSource: 'roster' }, 'roster'],
])('the engine of %s', (words, sources, expected, origin) => {
  const askRoster = () => ({ agent: 'codex', model: 'gpt-7', effort: 'low' })
  const { brain, engineLine } = resolveBrain({
    line: lineOf(words),
    env: {},
    frontMatter: {},
    askRoster,
    usualAgent: 'claude',
    ...sources,
  })
  expect(brain).toMatchObject(expected)
  expect(engineLine).toContain(`(from ${origin}).`)
})

test("defaults come from the member's file and from the roster of the project's own tool", async () => {
  const { root } = gitProject({
    'nuvro/team/ada/MEMBER.md': '---\r\nagent: grok\r\nmodel:\r\nagent: devin \r\n---\r\neffort: low',
    'node_modules/nuvro/lib/member-engine.js': `exports.memberRosterEngine = slug =>
      ({ engine: { id: slug === 'ada' ? 'Claude' : 'muse' }, model: 'opus' })`,
  })
  expect(await readMemberFrontmatterConfig(root, 'ada')).toEqual({ agent: 'devin' })
  // The library is the project's program.
  expect(rosterPickForMember({ root, isTrusted: false }, 'ada')).toBeNull()
  expect(rosterPickForMember({ root, isTrusted: true }, 'ada')).toMatchObject({
    agent: 'claude',
    model: 'opus',
  })
  expect(rosterPickForMember({ root, isTrusted: true }, 'bo')).toBeNull()
})
