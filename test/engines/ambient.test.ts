import { expect, test } from 'vitest'
import { testAnswerLine } from '../../src/lib/ambient/service/trials'
import { programPath } from '../../tools/installedEngines.mjs'
import { serveModels } from '../fakes/models/server'
import { ambientAtWork } from '../support/ambientAtWork'
import { temporaryFolder } from '../support/temporaryFolder'
import { claudeCode } from './realEngines'

test('Claude Code answers aloud, and its first sentence is spoken before it has finished', async () => {
  const firstIsSpoken = () => expect.poll(() => said()).toContain('It is noon.')
  const models = await serveModels({
    'You are a calm voice companion': [
      { says: 'It is noon. ' },
      { meanwhile: firstIsSpoken },
      { says: 'Time for lunch.' },
    ],
  })
  const home = temporaryFolder()
  const env = { HOME: home, ...claudeCode.connect(models.url, home) }
  const { start, room, said, rows } = ambientAtWork({ env })
  await start({ deep: { enabled: false } })
  room.hear('Maple, what time is it?')
  await expect.poll(said).toEqual(['It is noon.', 'Time for lunch.'])
  await expect.poll(() => rows('answers.jsonl')).toMatchObject([{ answer: 'It is noon. Time for lunch.' }])

  const trial = { env: { ...room.env, ...env }, resolveClaudeBin: async () => programPath('claude') }
  expect(await testAnswerLine('Maple, what time is it?', trial)).toMatchObject({
    reply: 'It is noon. Time for lunch.',
  })
})
