import { randomUUID } from 'node:crypto'
import {
  appendFileSync,
  cpSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import type { GenerationTurn } from '../generation/generationEngines'
import { readCandidate, validateArtifact } from './artifact'
import { buildLocalAppFiles } from './design'
import { createLocalCatalog } from './localCatalog'
import { createMakeApp } from './makeApp'
import { localAppPurpose } from './purpose'

const projectPath = '/garden'
const CHANGED = { ok: false, error: 'This app is missing or has changed. It cannot be opened.' }
const title = { name: 'title', label: 'Title' }
const design = {
  name: 'Books',
  fields: [title, { name: 'status', label: 'Status', kind: 'select', options: ['Done'] }],
}

function filesOf(raw: object) {
  const files = buildLocalAppFiles(raw)
  if (!files.ok) throw new Error(files.error)
  return files
}

async function installed() {
  const root = temporaryFolder()
  const catalog = createLocalCatalog(root)
  const files = { projectPath, ...filesOf(design) }
  await catalog.installGenerated(files)
  const [scope] = readdirSync(join(root, 'artifacts')) as [string]
  const { slug } = files
  return {
    catalog,
    files,
    slug,
    folder: join(root, 'artifacts', scope, slug),
    dataFile: join(root, 'data', scope, `${slug}.json`),
    mutate: (op: string, values?: object, id?: string) =>
      catalog.mutate({ projectPath, slug, op, values, id }),
  }
}

test('entries are checked, kept in order of arrival, and never written over when they cannot be read', async () => {
  const { catalog, slug, dataFile, mutate } = await installed()
  await Promise.all([
    mutate('add', { title: ' Dune ', other: 'x' }),
    mutate('add', { title: 'x'.repeat(10_001) }),
  ])
  const { id } = JSON.parse(readFileSync(dataFile, 'utf8'))[0]
  await mutate('archive', {}, id)
  await mutate('edit', { title: 'Emma', status: 'Done' }, id)
  expect(await catalog.readData(projectPath, slug)).toMatchObject({
    rows: [
      { values: { title: 'Emma', status: 'Done' }, archived: true },
      { values: { title: 'x'.repeat(10_000), status: '' } },
    ],
  })
  expect(statSync(dataFile).mode & 0o777).toBe(0o600)

  for (const [answer, error] of [
    [mutate('add', { title: '  ' }), 'Check Title.'],
    [mutate('add', { title: 'a', status: 'done' }), 'Check Status.'],
    [mutate('read', {}, id), 'Unknown app action.'],
    [mutate('burn', {}, 'gone'), 'This entry no longer exists.'],
  ] as const)
    expect(await answer).toEqual({ ok: false, error })

  for (const damaged of ['{}', '[{"id":"a","values":{"title":1}}]', '[{']) {
    writeFileSync(dataFile, damaged)
    expect(await mutate('add', { title: 'a' })).toMatchObject({ error: expect.stringContaining('preserved') })
    expect(readFileSync(dataFile, 'utf8')).toBe(damaged)
  }
})

test.each<[string, (manifest: string) => void]>([
  ['changed by a byte', manifest => appendFileSync(manifest, ' ')],
  [
    'a link',
    manifest => {
      renameSync(manifest, `${manifest}.real`)
      symlinkSync(`${manifest}.real`, manifest)
    },
  ],
])('an app whose manifest is %s does not open', async (_, spoil) => {
  const { catalog, slug, folder } = await installed()
  expect(await catalog.list(projectPath)).toMatchObject([{ name: 'Books' }])
  expect(await catalog.list('/other')).toEqual([])
  expect(await catalog.readData(projectPath, `../${slug}`)).toEqual(CHANGED)
  spoil(join(folder, 'APP.md'))
  expect(await catalog.readData(projectPath, slug)).toEqual(CHANGED)
  expect(await catalog.list(projectPath)).toEqual([])
})

test('a generated app is never replaced by another, and never passes as a reviewed build', async () => {
  const { catalog, files, slug, folder } = await installed()
  const build = { runId: slug.replace('app-', 'problem-'), commit: 'a'.repeat(40) }
  await expect(catalog.installGenerated(files)).rejects.toThrow('EEXIST')
  expect(await catalog.resolve(projectPath, slug, { runId: build.runId })).toEqual(CHANGED)

  const checkout = temporaryFolder()
  cpSync(folder, join(checkout, 'nuvro/apps-pack/apps', slug), { recursive: true })
  const candidate = { projectPath, slug, ...(await readCandidate(checkout, slug)), ...build }
  await expect(catalog.install({ ...candidate, commit: 'a'.repeat(39) })).rejects.toThrow('exact merged')
  await catalog.install(candidate)
  expect(await catalog.resolve(projectPath, slug, build)).toMatchObject({ ok: true })
  expect(await catalog.resolve(projectPath, slug, { ...build, commit: 'b'.repeat(40) })).toEqual(CHANGED)
})

test('a local app can name no native view, and its notes need a body', () => {
  const { manifest, schema, slug } = filesOf(design)
  expect(() => validateArtifact(manifest.replace('icon:', 'native:'), schema, slug)).toThrow('local desktop')
  expect(() => validateArtifact(manifest, schema, `app-${randomUUID()}`)).toThrow('local desktop')
  expect(() => validateArtifact(manifest, schema.replace('collection', 'notes'), slug)).toThrow('text body')
})

test.each(['yes', '123', 'a: b', '--- #x', 'a\n---\nnative: clock'])(
  'the name %j reads back as a name',
  name => {
    const { manifest, schema, slug } = filesOf({ ...design, name })
    expect(validateArtifact(manifest, schema, slug).app.name).toBe(name.replaceAll('\n', ' '))
  },
)

test("a model's fields are tidied", () => {
  const select = (name: string, options: string[]) => ({
    name,
    label: name,
    kind: 'select',
    options,
    required: 'yes',
  })
  const long = `${'x'.repeat(39)} y`
  const fields = [
    select('a', ['x']),
    select('123 Due-Date', ['Done', 'done ', 'Done', long]),
    select('c', [' ']),
  ]
  expect(JSON.parse(filesOf({ name: 'N', fields }).schema).fields).toEqual([
    { name: 'a', label: 'a', kind: 'text', required: true },
    { name: 'due_date', label: '123 Due-Date', kind: 'select', options: ['Done', 'done', 'x'.repeat(39)] },
    { name: 'c', label: 'c', kind: 'text' },
  ])
})

const said = (answer: unknown): GenerationTurn => ({ ok: true, text: `Here: ${JSON.stringify(answer)}` })

test.each<[string, GenerationTurn, string | undefined, object]>([
  ['books', said(design), undefined, { ok: true, source: 'local-cli', fieldCount: 2 }],
  ['a timer', said({ ...design, unsupported: 'No timers.' }), 'No timers.', { stage: 'unsupported' }],
  ['twins', said({ name: 'N', fields: [title, title] }), 'safety check', { stage: 'validate' }],
  ['words', said('none'), 'came back empty', { stage: 'validate' }],
  ['slow', { ok: false, error: '', timedOut: true }, 'took too long', { stage: 'generate' }],
  ['full disk', said(design), 'Nothing was changed.', { stage: 'install' }],
])('making an app of "%s" while the cloud fails', async (request, turn, error, logged) => {
  const root = temporaryFolder()
  if (request === 'full disk') writeFileSync(join(root, 'artifacts'), '')
  else mkdirSync(join(root, 'artifacts'))
  const lines: unknown[] = []
  const answer = await createMakeApp({
    engines: {
      generateBlockTextViaNuvro2Fast: () => Promise.reject(new Error('offline')),
      runAppGenerationTurn: async () => turn,
    },
    localCatalog: createLocalCatalog(root),
    logTelemetry: (_, facts) => void lines.push(facts),
  })(projectPath, request)
  expect(answer).toMatchObject(error ? { error: expect.stringContaining(error) } : { app: { name: 'Books' } })
  expect(lines).toMatchObject([logged])
})

test.each([
  ['a pomodoro timer for my notes', null],
  ['book list and notes', 'reading-list'],
  ['an idea notebook', 'notes'],
  ['a notes app that syncs', 'notes'],
  ['automatic notes', null],
  ['Ideas', 'ideas'],
  ['a habit tracker', null],
])('the purpose of "%s" is %s', (request, purpose) => expect(localAppPurpose(request)).toBe(purpose))
