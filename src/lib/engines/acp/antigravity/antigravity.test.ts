import { expect, test } from 'vitest'
import { parseAntigravityAcpModels, parseAntigravityModelsList } from './antigravityModels'
import { antigravitySpawnArgs } from './antigravityProgram'

test('both lists of models keep the first of each well-formed row', () => {
  const models = [
    { id: 'a1', label: 'One' },
    { id: 'b2', label: 'b2' },
  ]
  expect(
    parseAntigravityModelsList('Fetching  models\na1\tOne\r\nb2   b2\nc3 Three\nd\tShort\na1\tAgain'),
  ).toEqual(models)
  const availableModels = [{ modelId: 'a1', name: 'One' }, { id: 'b2' }, { id: 'c 3' }, { id: 'a1' }]
  expect(parseAntigravityAcpModels({ models: { availableModels } })).toEqual(models)
})

test('a live proof skips no permission', () => {
  expect(antigravitySpawnArgs({ prompt: 'P', model: ' ', liveProof: true })).toEqual([
    '-p',
    'P',
    '--mode',
    'plan',
  ])
})
