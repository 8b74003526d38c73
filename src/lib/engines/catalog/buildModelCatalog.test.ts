import { expect, test } from 'vitest'
import type { CatalogEngineId } from '../../../types'
import { buildModelCatalog, type CatalogSources } from './buildModelCatalog'
import { catalogEngineIds } from './modelIds'

const rows = (...ids: string[]) => ids.map(id => ({ id }))

test.each<[string, CatalogEngineId, CatalogSources, string[], string | null]>([
  [
    'what a program lists is all there is',
    'codex',
    { live: { codex: rows('gpt-7-sol') }, remote: { engines: { codex: { models: rows('gpt-8') } } } },
    ['gpt-7-sol'],
    null,
  ],
  ['also when none of it is a model', 'grok', { live: { grok: rows('no id') } }, [], null],
  [
    'a recommendation that is not listed gives way to the default of the program',
    'grok',
    {
      live: { grok: { models: rows('grok-4.6', 'grok-5', 'grok-6'), default: 'grok-6' } },
      cliDefaults: { grok: 'grok-5' },
      remote: { engines: { grok: { recommended: 'grok-9' } } },
    },
    ['grok-4.6', 'grok-5', 'grok-6'],
    'grok-5',
  ],
  [
    'Claude merges all three, without retired models',
    'claude',
    {
      live: { claude: rows('claude-sonnet-5-5', 'claude-opus-4-8', 'claude-opus-5-5') },
      remote: { engines: { claude: { models: rows('claude-opus-6', 'claude-haiku-4-5-20251001') } } },
    },
    ['claude-sonnet-5-5', 'claude-opus-5-5', 'claude-opus-6', 'claude-fable-5-1', 'claude-haiku-5-5'],
    'claude-sonnet-5-5',
  ],
  [
    'Cursor has its presets only',
    'cursor',
    { remote: { models: [{ engine: 'cursor', id: 'composer-9', recommended: true }] } },
    ['composer-2-5-fast', 'gpt-6-astra-medium', 'gpt-6-astra-high'],
    'composer-2-5-fast',
  ],
  [
    'of a document in both forms the nested rows come first and the flat recommendation counts',
    'muse',
    {
      remote: {
        models: [{ engine: 'muse', id: 'muse-3', recommended: true }, null, { engine: 'muse', id: 'muse-2' }],
        engines: { muse: { models: rows('muse-2'), recommended: 'muse-2' }, other: 1 },
      },
    },
    ['muse-2', 'muse-3', 'muse-spark-1.1'],
    'muse-3',
  ],
])('%s', (_, engine, sources, ids, recommended) => {
  const catalog = buildModelCatalog(sources)
  expect(catalogEngineIds(catalog, engine)).toEqual(ids)
  expect(catalog.engines[engine].recommended).toBe(recommended)
})

test('a row says what its last source knows, and a known form of id names itself', () => {
  const { engines, sources } = buildModelCatalog({
    live: {
      claude: [{ id: 'claude-opus-5-5', efforts: ['max'], speedModes: ['ultrafast', 'warp', 'fast'] }],
    },
    remote: {
      models: [
        {
          engine: 'claude',
          id: 'claude-opus-5-5',
          label: 'Opus',
          efforts: [' low ', { effort: 'high' }, 'low', 'x'],
        },
        { engine: 'codex', slug: 'gpt-5.5', display_name: ' Classic ' },
        { engine: 'codex', id: 'gpt-6.1-sol', efforts: [] },
      ],
    },
  })
  expect(engines.claude.models[0]).toEqual({
    id: 'claude-opus-5-5',
    label: 'Opus 5.5',
    efforts: ['low', 'high'],
    speedModes: ['fast', 'ultrafast'],
  })
  expect(engines.codex.models.slice(0, 2)).toEqual([
    { id: 'gpt-5.5', label: 'Classic' },
    { id: 'gpt-6.1-sol', label: '6.1 Sol', efforts: ['low', 'medium', 'high', 'xhigh', 'max'] },
  ])
  expect(sources).toEqual({ live: ['claude'], remote: true })
})
