import { linkSync, mkdirSync, rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { ADA, worldAtWork } from '../../../test/support/worldAtWork'

type World = ReturnType<typeof worldAtWork>
const refusal = (error: string) => ({ ok: false, error })

test.each<[string, (world: World) => unknown]>([
  ['the window goes to another project', ({ bind }) => bind('shop')],
  ['the window announces the same one again', ({ bind }) => bind('garden')],
  ['somebody else signs in', ({ facts }) => Object.assign(facts, { session: 'ben' })],
  [
    'the project moves',
    ({ facts, garden }) => Object.assign(facts, { projects: [{ ...garden, path: '/else' }] }),
  ],
  ['its id becomes ambiguous', ({ facts, garden }) => facts.projects.push(garden)],
])('an answer is withheld when, during the read, %s', async (_, change) => {
  const world = worldAtWork()
  expect(await world.tarquen.worldLocalRoster('garden')).toEqual({
    ok: true,
    members: [ADA],
    incomplete: false,
  })
  expect(await world.tarquen.worldLocalRoster(' garden')).toEqual(refusal('Local team unavailable'))
  world.facts.meanwhile = () => change(world)
  expect(await world.tarquen.worldLocalRoster('garden')).toEqual(refusal('Local team unavailable'))
})

test('the chat of the product’s own assistant is no unreadable member', async () => {
  const { project, tarquen } = worldAtWork()
  project.write({ 'nuvro/team/nuvro/chat.md': 'Hi' })
  expect(await tarquen.worldLocalRoster('garden')).toMatchObject({ members: [ADA], incomplete: false })
})

test('a member behind a link, or with a file that is too large or no text, is left out', async () => {
  const { root, project, tarquen } = worldAtWork()
  const team = join(root, 'nuvro/team')
  project.write({
    'secret.md': 'Elsewhere',
    'twin.md': 'Elsewhere',
    'nuvro/team/just-fits/MEMBER.md': 'x'.repeat(16_384),
    'nuvro/team/large/MEMBER.md': 'x'.repeat(16_385),
    'nuvro/team/binary/MEMBER.md': '\0',
    'nuvro/team/turned/MEMBER.md': '---\nname: A\u202eda\n---\n',
    'nuvro/team/ada/SOUL.md': 'Patient.\r\n',
  })
  for (const slug of ['linked', 'twin']) mkdirSync(join(team, slug))
  symlinkSync(join(root, 'secret.md'), join(team, 'linked/MEMBER.md'))
  linkSync(join(root, 'twin.md'), join(team, 'twin/MEMBER.md'))
  symlinkSync(join(team, 'ada'), join(team, 'alias'))
  expect(await tarquen.worldLocalRoster('garden')).toMatchObject({
    members: [ADA, { slug: 'just-fits' }],
    incomplete: true,
  })

  expect(await tarquen.worldLocalMemberProfile('garden', ADA, true)).toEqual({
    ok: true,
    description: 'Minds the valves.',
    context: { soul: 'Patient.\n', mission: null, goals: null },
  })
  const unavailable = refusal('Local member profile unavailable')
  expect(await tarquen.worldLocalMemberProfile('garden', { ...ADA, role: '' })).toEqual(unavailable)
  symlinkSync(join(root, 'secret.md'), join(team, 'ada/goals.md'))
  expect(await tarquen.worldLocalMemberProfile('garden', ADA, true)).toEqual(unavailable)
})

test('who holds a lease or runs in the application works, in the village and on the map', async () => {
  const { project, facts, garden, tarquen } = worldAtWork()
  const lease = (left: number) => JSON.stringify({ pid: process.pid, expires_at_ms: Date.now() + left })
  project.write({
    '.nuvro/state/member-loops/ada.lock.json': lease(600_000),
    '.nuvro/state/member-loops/ada.latest.json': '{"next_step":"Mend  the\\nvalve"}',
    '.nuvro/state/member-loops/expired.lock.json': lease(-1),
    '.nuvro/state/member-loops/in-app.lock.json': '{',
  })
  expect(await tarquen.worldLocalLive('garden')).toMatchObject({
    working: [{ slug: 'ada', workingOn: 'Mend the valve' }, { slug: 'in-app' }],
  })
  facts.projects.push(
    { ...garden, id: 'gone', name: '', path: '/no/orchard' },
    { ...garden, id: 'sky', kind: 'cloud' },
  )
  expect(await tarquen.worldVillages()).toEqual({
    ok: true,
    villages: [
      { id: 'garden', name: 'Garden', members: 1, working: ['ada', 'in-app'], reachable: true },
      { id: 'gone', name: 'orchard', members: 0, working: [], reachable: false },
    ],
  })
})

test('the town needs a sign-in and a list', async () => {
  const { facts, tarquen } = worldAtWork()
  expect(await tarquen.worldTown()).toEqual(refusal('Sign in to see the town.'))
  facts.token = 'token'
  expect(await tarquen.worldTown()).toEqual(refusal('The town could not be reached.'))
  facts.town = {
    storefronts: [null, { slug: 'Up_per' }, { slug: 'seeds', name: 's'.repeat(70), note: 'Soon' }],
  }
  expect(await tarquen.worldTown()).toEqual({
    ok: true,
    shops: [{ slug: 'seeds', name: `${'s'.repeat(59)}…`, about: 'Soon', team: 0, mine: false }],
  })
})

test('a replay is the day that ends with the newest run', async () => {
  const { project, tarquen } = worldAtWork()
  expect(await tarquen.worldLocalReplay('garden')).toEqual({
    ok: true,
    from: null,
    to: null,
    runs: [],
    earlier: false,
  })
  project.write({
    'nuvro/runs/member-operate-ada-2026-03-01T10-00-00-000Z.json': '{"member":"ada"}',
    'nuvro/runs/member-operate-ada-2026-03-02T09-00-00-000Z.json': '{"member":"basil"}',
    'nuvro/runs/member-operate-ada-2026-03-02T10-00-00-000Z.json':
      '{"member":"ada","status":"failed","finished_at":"2020-01-01"}',
  })
  const from = '2026-03-01T10:00:00.000Z'
  expect(await tarquen.worldLocalReplay('garden')).toMatchObject({
    from,
    runs: [{ end: '2026-03-02T10:01:00.000Z', ok: false }],
    earlier: true,
  })
  expect(await tarquen.worldLocalReplay('garden', from)).toMatchObject({
    runs: [{ start: from }],
    earlier: false,
  })
  expect(await tarquen.worldLocalReplay('garden', 'soon')).toEqual(refusal('Replay unavailable'))
})

test('a proof is told only of the task that was shown', async () => {
  const { root, project, tarquen } = worldAtWork()
  const task = { id: 'T-1', title: 'Valve', status: 'review' }
  const generatedAt = '2026-03-01T10:00:00Z'
  const tasks = [{ ...task, current_version: 2, review: { proof: '🌱'.repeat(6001) } }]
  project.write({
    '.nuvro/state/tasks.projection.json': JSON.stringify({
      schema: 'nuvro.task_projection.v1',
      workspace_root: root,
      generated_at: generatedAt,
      tasks,
    }),
  })
  const ask = (change = {}) =>
    tarquen.worldLocalWorkDetail('garden', { ...task, version: 2, generatedAt, ...change })
  expect(await ask()).toEqual({ ok: true, proof: '🌱'.repeat(6000), truncated: true })
  for (const change of [{ version: 1 }, { generatedAt: '2026-02-01' }, { title: 'Pump' }])
    expect(await ask(change)).toEqual(refusal('Recorded task proof unavailable'))
})

test('feature places are what git sees, outside any nested repository', async () => {
  const { root, project, checkoutAt, facts, garden, tarquen } = worldAtWork()
  const large = 'x'.repeat(16_000)
  project.commit({ '.gitignore': 'hidden/\n', 'nuvro/features/gone/idea.md': 'Gone' })
  rmSync(join(root, 'nuvro/features/gone'), { recursive: true })
  project.write({
    'nuvro/features/hidden/idea.md': 'Ignored',
    'nuvro/features/nested/idea.md': 'Not ours',
    'nuvro/features/frost/night/idea.md': large,
    'nuvro/features/frost/night/build.md': large,
    'nuvro/features/frost/night/validate.md': large,
  })
  checkoutAt(join(root, 'nuvro/features/nested')).run('init')
  const night = {
    key: 'frost/night',
    files: ['idea.md' as const, 'build.md' as const, 'validate.md' as const],
  }
  expect(await tarquen.worldLocalFeatures('garden')).toEqual({
    ...{ ok: true, omitted: true, missing: true, unsafe: true, capped: false },
    features: [{ key: 'frost', files: ['idea.md'] }, night],
  })
  expect(await tarquen.worldFeatureFolders('garden')).toEqual({
    ok: true,
    folders: ['frost', 'hidden'],
    incomplete: true,
  })
  expect(await tarquen.worldLocalFeatureContext('garden', night)).toMatchObject({
    sections: ['read', 'not-observed', 'not-observed', 'read', 'read', 'omitted'].map(status => ({ status })),
  })
  expect(await tarquen.worldLocalFeatureContext('garden', { ...night, files: ['idea.md'] })).toEqual(
    refusal('Local feature context unavailable'),
  )

  facts.projects = [{ ...garden, path: join(root, 'nuvro') }]
  expect(await tarquen.worldLocalFeatures('garden')).toEqual(refusal('Local feature places unavailable'))
})
