import { expect, test } from 'vitest'
import {
  parseCodexConfigDefaultModel,
  parseCodexModelsCache,
  parseCodexModelsCacheDetailed,
} from './codexModelLists'
import { parseClaudeAcpModels, parseDevinModelsList, parseGrokModelsList } from './modelListings'

test("Codex's cache gives the models that a chat can use", () => {
  const models = [
    { slug: 'gpt-6-sol', supported_reasoning_levels: ['max'] },
    { slug: 'gpt-6-luna', service_tiers: [], additional_speed_tiers: ['fast'] },
    { id: 'codex-mini', additionalSpeedTiers: ['ultrafast'] },
    {
      slug: 'gpt-6-sol',
      supported_reasoning_levels: [{ effort: 'low' }],
      service_tiers: [{ id: 'priority' }],
    },
    { slug: 'gpt-old', visibility: 'hide' },
    ...['gpt-5.6', 'codex-auto-Review', 'gpt-reserve', 'o9'].map(slug => ({ slug })),
    null,
  ]
  expect(parseCodexModelsCacheDetailed({ models })).toEqual([
    { id: 'gpt-6-sol', label: '6 Sol', efforts: ['low'], speedModes: ['fast'] },
    { id: 'gpt-6-luna', label: '6 Luna', speedModes: [] },
    { id: 'codex-mini', label: 'Codex Mini', speedModes: ['ultrafast'] },
  ])
  expect(parseCodexModelsCache({ models }).map(({ label }) => label)).toEqual([
    '6 Sol',
    '6 Luna',
    'Codex Mini',
    'Old',
  ])
})

test.each([
  ['model_provider = "x"\r\n  model="gpt-6-sol" # mine\r\n[tools]', 'gpt-6-sol'],
  ["# model = 'gpt-1'\nmodel = 'gpt-2'", 'gpt-2'],
  ['[profiles.quick]\nmodel = "gpt-6-luna"', null],
  ['model = "two words"', null],
])("the default in Codex's configuration %j", (text, model) => {
  expect(parseCodexConfigDefaultModel(text)).toBe(model)
})

test('the lists that Devin and Grok print', () => {
  const devin =
    'SWE-2\n  swe-2-max   SWE-2 Max  [beta, New]\n    swe-deep  Deep\n  aliases:  swe\n  swe-1.7  Old [renewed]\r\n'
  expect(parseDevinModelsList(devin)).toEqual([
    { id: 'swe-2-max', label: 'SWE-2 Max', isNewHint: true },
    { id: 'swe-1.7', label: 'Old', isNewHint: false },
  ])
  expect(
    parseGrokModelsList('  * grok-5 (default)\n  - grok-4.6\n  - log in first\nDefault model: grok-4.6'),
  ).toEqual({
    models: [
      { id: 'grok-5', label: 'Grok 5' },
      { id: 'grok-4.6', label: 'Grok 4.6' },
    ],
    default: 'grok-4.6',
  })
})

test("the menu of Claude's adapter gives the newest of each family by its full id", () => {
  const options = [
    { value: 'default', name: 'Default (recommended)' },
    { value: 'sonnet[1m]', name: 'Sonnet 5.5' },
    { value: 'claude-opus-5-5', name: 'Opus 5.5' },
    { value: 'claude-opus-6[1m]', name: 'The best' },
    { value: 'haiku', name: 'Haiku 4.5' },
  ]
  expect(parseClaudeAcpModels({ configOptions: [{ category: 'model', options }] })).toEqual([
    { id: 'claude-sonnet-5-5', label: 'Sonnet 5.5' },
    { id: 'claude-opus-6', label: 'Opus 6' },
  ])
  const older = { models: { availableModels: [{ modelId: 'fable', name: 'Fable 6' }] } }
  expect(parseClaudeAcpModels(older, ['claude-fable-6-20270101'])).toEqual([
    { id: 'claude-fable-6-20270101', label: 'Fable 6' },
  ])
})
