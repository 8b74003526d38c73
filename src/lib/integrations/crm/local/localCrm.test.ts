import { mkdirSync, readFileSync, renameSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { crmFolder } from '../../../../../test/fakes/crm/crmFolder'
import { temporaryFolder } from '../../../../../test/support/temporaryFolder'
import { createProcessCapture } from '../../../base/process/runProcessCapture'
import { NO_CRM } from './crmEngine'
import { createLocalCrm } from './localCrm'

function projectWithCrm(...modelAnswers: string[]) {
  const mayRun = vi.fn(async () => true)
  const home = temporaryFolder()
  const projectPath = join(home, 'garden')
  function write(path: string, text: string) {
    mkdirSync(dirname(join(projectPath, path)), { recursive: true })
    writeFileSync(join(projectPath, path), text)
  }
  for (const [path, text] of Object.entries(crmFolder())) write(path, text)
  const agentPathEnv = () => process.env
  const run = createProcessCapture({ agentPathEnv, defaultSpawnCwdAsync: async cwd => cwd! })
  const commands: string[] = []
  const crm = createLocalCrm({
    ...{ home, agentPathEnv, env: {}, appPath: join(home, 'app'), logTelemetry() {} },
    mayRun,
    safeProjectPathAsync: async path => (path === projectPath ? path : null),
    runAppGenerationTurn: async () => ({ ok: true, text: modelAnswers.shift() ?? '' }),
    runProcessCapture(program, args, options) {
      commands.push(args[3]!)
      return run(program, args, options)
    },
  })
  return { crm, mayRun, home, projectPath, write, commands }
}

test('a form reaches the engine unchanged, and what the engine lacks is asked for again only after a change', async () => {
  const { crm, projectPath, commands } = projectWithCrm()
  const name = `Ida "$(rm x)"; O'Neil`
  expect(
    await crm.mutate({ op: 'add', values: { name: ` ${name} `, deal: '2k' }, projectPath }),
  ).toMatchObject({ ok: true })
  await crm.read(projectPath)
  expect(await crm.read(projectPath)).toMatchObject({
    statuses: null,
    contacts: expect.arrayContaining([expect.objectContaining({ name, deal_size: '2k' })]),
  })
  await crm.mutate({ op: 'log', identifier: name, values: { summary: 'x'.repeat(9) }, projectPath })
  expect(commands.filter(command => command === 'statuses')).toHaveLength(1)
  await crm.read(projectPath)
  expect(commands.filter(command => command === 'statuses')).toHaveLength(2)
})

test('the engine of a project that nobody trusts isn’t run', async () => {
  const { crm, mayRun, projectPath, commands } = projectWithCrm()
  mayRun.mockResolvedValue(false)
  const refusal = { ok: false, error: expect.stringContaining('trust') }
  expect(await crm.read(projectPath)).toMatchObject(refusal)
  expect(await crm.mutate({ op: 'add', values: { name: 'Ida' }, projectPath })).toMatchObject(refusal)
  expect(commands).toEqual([])
})

test.each([
  [{ op: 'delete' }, 'unknown crm op: delete'],
  [
    { op: 'update', identifier: 'Ben Okoro', values: { notes: ' ' } },
    'missing required fields for this action',
  ],
  [{ op: 'add', values: { name: '--help' } }, 'A name or a summary cannot begin with a dash.'],
  [{ op: 'log', identifier: 'Nobody', values: { summary: 'Called' } }, 'No contact matches Nobody'],
  [{ op: 'add', values: { name: 'Ida' }, projectPath: '/' }, NO_CRM],
])('%j is refused', async (change, error) => {
  const { crm, projectPath } = projectWithCrm()
  expect(await crm.mutate({ projectPath, ...change })).toEqual({ ok: false, error })
})

test('a link out of the project is not followed, and a CRM beside the application is found', async () => {
  const { crm, home, projectPath } = projectWithCrm()
  renameSync(join(projectPath, 'apps/crm'), join(home, 'elsewhere'))
  symlinkSync(join(home, 'elsewhere'), join(projectPath, 'apps/crm'))
  expect(await crm.read(projectPath)).toEqual({ ok: false, error: NO_CRM })
  renameSync(join(home, 'elsewhere'), join(home, 'agent-crm'))
  expect(await crm.read(projectPath)).toMatchObject({ ok: true, repo: join(home, 'agent-crm') })
})

test('a list comes from the model when that is valid, else from the keywords, and never replaces a file', async () => {
  const { crm, projectPath, write } = projectWithCrm(
    'Here:\n```json\n{"name":"Best","filter":{"status":["paying"]}}\n```',
    '{"name":"Wrong","filter":{"status":["warm"]}}',
  )
  const slug = 'replied-in-the-last-2-weeks'
  const wanted = { request: 'replied in the last 2 weeks', projectPath }
  expect(await crm.makeView({ ...wanted, useAi: false })).toMatchObject({
    slug,
    source: 'keywords',
    count: 1,
  })
  expect(await crm.makeView(wanted)).toMatchObject({ slug: 'best', source: 'ai', count: 2 })
  expect(await crm.makeView(wanted)).toMatchObject({ slug: `${slug}-2`, source: 'keywords' })
  write('apps/crm/views/torn.json', '{"name":')
  expect(await crm.read(projectPath)).toMatchObject({
    views: { length: 3 },
    viewErrors: ['torn.json (not valid JSON)'],
  })

  write('apps/crm/crm.py', '')
  expect(await crm.read(projectPath)).toMatchObject({ ok: false, error: 'crm.py json failed' })
  expect(await crm.makeView({ request: 'partners', projectPath })).toMatchObject({ ok: true, count: null })
  const stored = JSON.parse(readFileSync(join(projectPath, 'apps/crm/views/partners.json'), 'utf8'))
  expect(Object.keys(stored)).toEqual(['name', 'filter', 'sort', 'columns'])
})
