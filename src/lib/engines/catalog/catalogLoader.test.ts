import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test, vi } from 'vitest'
import { connectedClient } from '../../../../test/fakes/backend/connectedClient'
import { fakeCodex, fakeCodexBin } from '../../../../test/fakes/codex/fakeCodex'
import { enginesAtWork } from '../../../../test/support/enginesAtWork'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createFileQueue } from '../../base/files/fileQueue'
import { createCatalogLoader } from './catalogLoader'
import { catalogEngineIds } from './modelIds'
import { queryCodexModels } from './queryCodexModels'

const TARQUEN_GROK_BIN = fileURLToPath(new URL('../../../../test/fakes/grok/grok.js', import.meta.url))

function write(file: string, text: string): string {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, text, { mode: 0o755 })
  return file
}

const program = (script: string) => write(join(temporaryFolder(), 'program'), `#!/bin/sh\n${script}\n`)

async function catalogAtWork(env: NodeJS.ProcessEnv = {}) {
  const { backend, apiJsonCached, url, token } = await connectedClient()
  const { needs, engines, home } = enginesAtWork(env)
  const onChanged = vi.fn()
  const loader = createCatalogLoader({
    ...needs,
    files: createFileQueue(),
    search: engines.search,
    codexAccounts: engines.codex.accounts,
    backendSignIn: async () => ({ backendUrl: `${url}/`, authToken: token }),
    apiJsonCached,
    onChanged,
  })
  return { ...loader, backend, token, home, onChanged, accounts: engines.codex.accounts }
}

test('a read starts nothing and asks nobody; a refresh does, once for all who ask, and later reads know it', async () => {
  const codex = fakeCodex()
  const { getModelCatalog, refreshModelCatalog, lastCatalogEngineIds, backend, token } = await catalogAtWork({
    ...codex.env,
    TARQUEN_GROK_BIN,
    TARQUEN_DEVIN_BIN: program('[ "$*" = "models list" ] && echo "  swe-3  Third"'),
    TARQUEN_ANTIGRAVITY_BIN: program('echo "gemini-9  Nine"; exit 1'),
  })
  const builtIn = await getModelCatalog()
  expect(Object.keys(builtIn.engines)).toHaveLength(7)
  expect(builtIn).toMatchObject({ engines: { codex: { recommended: 'gpt-6-astra' } }, sources: { live: [] } })
  expect([codex.methods(), backend.requests]).toEqual([[], []])

  const [catalog, shared] = await Promise.all([1, 2].map(() => refreshModelCatalog({ discover: true })))
  expect(shared).toBe(catalog)
  expect(codex.methods()).toEqual(['start', 'initialize', 'initialized', 'model/list', 'model/list'])
  expect(backend.requests).toMatchObject([{ route: 'GET /api/desktop/models', token }])
  expect(catalog!.sources).toEqual({ live: ['codex', 'devin', 'grok'], remote: true })
  expect(catalog!.engines.codex).toEqual({
    recommended: 'codex-mini',
    models: [
      { id: 'gpt-6-astra', label: '6 Astra' },
      { id: 'codex-mini', label: 'Codex Mini', efforts: ['low', 'high'], speedModes: ['fast'] },
      { id: 'gpt-6-luna', label: '6 Luna', speedModes: [] },
    ],
  })
  expect(catalog!.engines.grok.recommended).toBe('grok-4.7')
  expect(await getModelCatalog()).toEqual(catalog)
  expect(lastCatalogEngineIds('claude')).toContain('claude-opus-6')
})

test("another Codex account doesn't get the models of the one before, and a torn file counts as none", async () => {
  const { getModelCatalog, refreshModelCatalog, accounts, backend, home } = await catalogAtWork()
  write(join(home, '.codex/models_cache.json'), '{"models":[{"slug":"gpt-mine"},{"slug":"gpt-5.5"}]}')
  write(join(home, '.codex/config.toml'), 'model = "gpt-5.5"')
  backend.next('GET /api/desktop/models', { models: [{ engine: 'other', id: 'x' }] })
  expect(await refreshModelCatalog()).toMatchObject({
    engines: { codex: { recommended: 'gpt-5.5' } },
    sources: { live: ['codex'], remote: false },
  })

  await accounts.change(state => ({
    ...state,
    activeProfileId: 'work',
    profiles: [{ ...accounts.defaultProfile(), id: 'work', codexHome: join(home, 'work') }],
  }))
  const { engines } = await getModelCatalog()
  expect(engines.codex.recommended).toBe('gpt-6-astra')
  write(join(home, '.tarquen/models-cache.json'), '{"live":{"co')
  expect((await getModelCatalog()).engines).toEqual(engines)
})

test('what a session names is kept, and windows are told only of news', async () => {
  const { getModelCatalog, recordClaudeLiveModels, recordAntigravityLiveModels, onChanged, home } =
    await catalogAtWork()
  const session = (modelId: string) => ({ models: { availableModels: [{ modelId }] } })
  for (const answer of [session('claude-opus-7'), session('claude-opus-7'), {}])
    await recordClaudeLiveModels(answer, '1.2.3')
  expect(onChanged).toHaveBeenCalledTimes(1)
  expect(JSON.parse(readFileSync(join(home, '.tarquen/claude-models.json'), 'utf8')).adapterVersion).toBe(
    '1.2.3',
  )
  await recordAntigravityLiveModels(session('gemini-9'))
  const catalog = await getModelCatalog()
  expect(catalogEngineIds(catalog, 'claude')[0]).toBe('claude-opus-7')
  expect(catalogEngineIds(catalog, 'antigravity')).toEqual(['gemini-9'])
})

test.each<[string, () => string, number?]>([
  ['is not there', () => '/nowhere/codex'],
  ['ends at once', () => program('exit 0')],
  ['keeps silent', () => program('sleep 60'), 200],
  ['prints a line without an end', () => program('yes | tr -d "\\n"')],
  ['repeats a page', () => fakeCodexBin],
])("a Codex that %s can't tell its models", async (_, binary, timeoutMs = 60_000) => {
  const env = { PATH: process.env.PATH, FAKE_CODEX_CURSOR: 'again' }
  expect(await queryCodexModels({ binary: binary(), env, cwd: temporaryFolder(), timeoutMs })).toBeNull()
})
