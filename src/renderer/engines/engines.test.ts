import { expect, test, vi } from 'vitest'
import { modelVersionLabel } from '../../lib/engines/catalog/modelLabels'
import type { Backend, CliReadiness, ModelCatalog } from '../../types'
import {
  codexSpeedModeForModel,
  computeNewModelKeys,
  NEW_MODEL_WINDOW_MS,
  normalizeSeenModels,
} from './catalog/modelCatalog'
import { offeredModels } from './catalog/offeredModels'
import { normalizeEngineDefaults } from './engineDefaults'
import {
  groupEnginesForPicker,
  hasLocalEngineNeedingSetup,
  splitClaudeModels,
  splitGptModels,
} from './enginePickerGroups'
import { awaitsSignIn, engineOptions } from './offeredEngines'
import { retryWithAttemptTimeout } from './retryWithAttemptTimeout'

const option = (id: Backend, ready?: boolean) => ({ id, label: id, ready })
const idsOf = (rows: readonly { id: string }[]) => rows.map(({ id }) => id)

test('a picker shows what is chosen and what can run, and Codex once', () => {
  const options = [
    option('muse', true),
    option('codex', true),
    option('codex-acp', true),
    option('devin', false),
    option('claude', true),
    option('nuvro2-max', true),
    option('nuvro2-fast', true),
  ]
  const { cloud, local } = groupEnginesForPicker(options, 'claude')
  expect([idsOf(cloud), idsOf(local)]).toEqual([
    ['nuvro2-fast', 'nuvro2-max'],
    ['claude', 'codex', 'muse'],
  ])
  expect(idsOf(groupEnginesForPicker(options, 'devin', true).local)).toEqual([
    'claude',
    'codex',
    'devin',
    'muse',
  ])
  expect(groupEnginesForPicker(options, 'codex-acp').local).toContainEqual({
    ...option('codex-acp', true),
    label: 'Codex',
  })
  expect(hasLocalEngineNeedingSetup(options)).toBe(true)
})

test('an engine that only lacks its sign-in is known under each of its names', () => {
  const readiness = {
    claude: { auth: false, authDetail: 'Not logged in' },
    codex: { auth: false, authDetail: 'not checked' },
    muse: { auth: false },
  } as CliReadiness
  const ids: Backend[] = ['claude', 'claude-acp', 'codex', 'muse']
  expect(ids.filter(id => awaitsSignIn(id, readiness))).toEqual(['claude', 'claude-acp'])
})

test('an engine that nobody has asked is neither ready nor unready', () => {
  const readiness = {
    claude: { ok: false, status: 'unknown', auth: null, detail: '' },
    codex: { ok: true, status: 'ok', auth: false, detail: 'Not signed in' },
    devin: { ok: false, status: 'unknown', detail: 'Install it on this Mac' },
  } as CliReadiness
  expect(engineOptions(readiness).filter(({ id }) => id in readiness)).toEqual([
    { id: 'claude', label: 'Claude' },
    { id: 'codex', label: 'Codex', ready: false, detail: 'Not signed in' },
    { id: 'devin', label: 'Devin', ready: false, detail: 'Install it on this computer' },
  ])
})

test('older models step back, the chosen one never', () => {
  const claude = [
    'claude-opus-5-5',
    'claude-opus-5-5-20260101',
    'claude-opus-5',
    'claude-haiku-4',
    'opus[1m]',
  ]
  expect(idsOf(splitClaudeModels(claude.map(id => ({ id }))).older)).toEqual(['claude-opus-5'])
  expect(
    splitClaudeModels(
      claude.map(id => ({ id })),
      'claude-opus-5',
    ).older,
  ).toEqual([])
  const gpt = ['gpt-6.1-terra', 'gpt-6-astra', 'gpt-5.5', 'codex-mini']
  expect(idsOf(splitGptModels(gpt.map(id => ({ id }))).older)).toEqual(['gpt-5.5'])
})

test.each([
  ['composer-2-5-fast', 'Composer 2.5 Fast'],
  ['gpt-6-astra-medium', '6 Astra · medium effort'],
  ['muse-spark-1.1', 'Muse Spark 1.1'],
  ['swe-1.7-lightning', 'SWE-1.7 Lightning'],
  ['claude-sonnet-5-5-20260101', 'Sonnet 5.5'],
  ['codex-mini', 'as given'],
])('%s is called %s', (id, label) => {
  expect(modelVersionLabel(id, 'as given')).toBe(label)
})

const catalogOf = (claude: string[]) =>
  ({
    engines: { claude: { recommended: null, models: claude.map(id => ({ id, label: id })) } },
  }) as unknown as ModelCatalog

test('a model is new for a week, except on the very first day', () => {
  const first = computeNewModelKeys(catalogOf(['a']), {}, 1e12)
  expect(first.newKeys).toEqual([])
  const later = computeNewModelKeys(catalogOf(['a', 'b']), first.seen, 1e12 + 5)
  expect(later.newKeys).toEqual(['claude:b'])
  const atLast = 1e12 + 5 + NEW_MODEL_WINDOW_MS
  expect(computeNewModelKeys(catalogOf(['b']), later.seen, atLast).newKeys).toEqual(['claude:b'])
  expect(computeNewModelKeys(catalogOf(['b']), later.seen, atLast + 1).newKeys).toEqual([])
  expect(normalizeSeenModels({ 'claude:b': '5', Bad: 1, 'codex:x': -1 })).toEqual({ 'claude:b': 5 })
})

test('what is hidden, retired or of another kind is not offered, but what is in use is', () => {
  const defaults = normalizeEngineDefaults({ claudeModel: 'claude-opus-5-5' })
  const offered = (ids: string[], hidden = {}) =>
    idsOf(offeredModels({ catalog: catalogOf(ids), hidden, seen: {}, defaults, now: 1e12 }).models.claude)
  const hidden = { claude: ['claude-opus-5-5', 'claude-haiku-5-5'] }
  expect(offered(['claude-opus-5-5', 'claude-haiku-5-5', 'claude-opus-4-8', 'opus'], hidden)).toEqual([
    'claude-opus-5-5',
  ])
  expect(offered(['opus'])).toContain('claude-fable-5-1')
})

test('a speed that a model lacks falls back', () => {
  expect(codexSpeedModeForModel(null, 'gpt-6-astra', 'fast')).toBe('fast')
  expect(codexSpeedModeForModel(null, 'gpt-6-astra', 'ultrafast')).toBe('standard')
})

test.each([
  ['not a record', 'x', { backend: 'claude', codexModel: 'gpt-6-astra', codexSpeedMode: 'standard' }],
  ['an engine that no chat can be sent to', { backend: 'nuvro' }, { backend: 'claude' }],
  ['a retired model', { claudeModel: 'claude-opus-4-8' }, { claudeModel: 'claude-opus-5-5' }],
  [
    'efforts',
    { claudeEffortByModel: { 'claude-opus-5-5': 'max', b: 'huge' } },
    { claudeEffortByModel: { 'claude-opus-5-5': 'max' } },
  ],
])('stored engine defaults: %s', (_, raw, defaults) => {
  expect(normalizeEngineDefaults(raw)).toMatchObject(defaults)
})

test('an attempt that ran out of time may still win', async () => {
  vi.useFakeTimers()
  const after = (ms: number, fails = false) =>
    new Promise<number>((resolve, reject) =>
      setTimeout(() => (fails ? reject(new Error('no')) : resolve(ms)), ms),
    )
  const run = async (...jobs: (() => Promise<number>)[]) => {
    const outcome = retryWithAttemptTimeout(() => jobs.shift()!(), { timeoutMs: 100 }).catch(error => error)
    await vi.runAllTimersAsync()
    return outcome
  }
  expect(await run(() => after(5))).toEqual({ value: 5, attempts: 1, outcome: 'ok' })
  expect(
    await run(
      () => after(150),
      () => after(10, true),
    ),
  ).toEqual({ value: 150, attempts: 2, outcome: 'retried' })
  expect(
    await run(
      () => after(1, true),
      () => after(1, true),
    ),
  ).toMatchObject({ attempts: 2, outcome: 'failed' })
  expect(
    await run(
      () => after(900),
      () => after(900),
    ),
  ).toMatchObject({ attempts: 2, outcome: 'timed_out' })
  vi.useRealTimers()
})
