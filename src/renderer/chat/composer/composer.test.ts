import { expect, test } from 'vitest'
import { fakeBridge } from '../../../../test/support/fakeIpc'
import { isHeic, isPicture } from './attachments/pictures'
import { createSkills } from './commands/skills'
import { matchingCommands, parseSlashSkillName, sentenceCaseLine } from './commands/slashCommands'
import { composerReducer, initialComposerState } from './composerState'

test('answers to earlier questions change nothing', () => {
  const loading = composerReducer(initialComposerState, { type: 'loadList', attempt: 2 })
  expect(composerReducer(loading, { type: 'listReady', attempt: 1, commands: [] })).toBe(loading)
  const sending = composerReducer(loading, { type: 'sendStarted', attempt: 1 })
  expect(composerReducer(sending, { type: 'sendStarted', attempt: 2 })).toBe(sending)
  const failed = composerReducer(sending, { type: 'sendFailed', attempt: 1, message: 'No' })
  const finished = composerReducer(failed, { type: 'sendFinished', attempt: 1 })
  expect(finished.send).toEqual({ kind: 'idle', message: 'No' })
})

test.each([
  ['/a', 'a'],
  ['/a:b/c-d x', 'a:b/c-d'],
  ['/a.b', undefined],
  ['a /b', undefined],
  ['/Team', undefined],
])('%s asks for the skill %s', (text, name) => {
  expect(parseSlashSkillName(text)).toBe(name)
})

test('how the menu of slash words reads', () => {
  const commands = ['undo', 'Apply', 'goal', 'undo'].map(name => ({ name, description: '' }))
  expect(matchingCommands(commands, '').map(({ name }) => name)).toEqual(['goal', 'Apply', 'undo'])
  expect(matchingCommands(commands, 'AP').map(({ name }) => name)).toEqual(['Apply'])
  expect(['READ  A PR ', 'read a PR', '12'].map(sentenceCaseLine)).toEqual(['Read a pr', 'Read a PR', '12'])
})

test('a skill that cannot be read says what is wrong', async () => {
  const error = 'Select a project to use a skill.'
  const refusing = createSkills({
    ...fakeBridge().tarquen,
    readSlashSkill: async () => ({ ok: false, error }),
  })
  await expect(refusing.readSkill('', 'x')).rejects.toThrow(error)
})

test('which files are pictures', () => {
  const kinds = ['/a.PNG', '/a.HEIC'].map(path => [isPicture({ path }), isHeic({ path })])
  expect(kinds).toEqual([
    [true, false],
    [false, true],
  ])
})
