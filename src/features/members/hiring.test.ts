import { existsSync, rmSync } from 'node:fs'
import { expect, test } from 'vitest'
import { readTree } from '../../../test/support/cloudFolders/trees'
import { membersAtWork } from '../../../test/support/membersAtWork'
import type { Message } from '../../types'

const DAY = 86_400_000

test('a hired teammate is a folder of files that the roster and the tool both read', async () => {
  const { tarquen, projectPath, team, write, hire, clock, nuvroCli } = membersAtWork()
  clock.now = new Date(2026, 2, 5, 9, 7).getTime()
  write({ 'nuvro/skills/prune/SKILL.md': 'name: Fruit-Trees' })
  const wanted = { skills: ['FRUIT-trees', 'fruit-trees', 'flying'], apps: ['unknown'] }
  const hired = await Promise.all([hire('Ada', wanted), hire('Ada', wanted)])
  expect(hired.sort((one, other) => Number(other.ok) - Number(one.ok))).toMatchObject([
    { ok: true, slug: 'ada', path: team('ada/MEMBER.md'), skills: ['fruit-trees'], member: { name: 'Ada' } },
    { ok: false, error: 'member ada already exists', code: 'already_exists' },
  ])

  const files = readTree(team('ada'))
  expect(Object.keys(files).sort().join(' ')).toBe(
    'MEMBER.md MISSION.md goals.json lessons.md logs/2026-03-05.md',
  )
  expect(files['MEMBER.md']).toContain('tools: []\nskills:\n  - fruit-trees\napps: []\n---\n\n# Ada\n')
  expect(files['MISSION.md']).toMatch(/\n<!-- nuvro-member-slug: ada -->$/)
  expect(files['logs/2026-03-05.md']).toMatch(/^## 09:07 · Member trained\n/)
  expect(await tarquen.listProjectTeam(projectPath, true)).toMatchObject([
    { name: 'Ada', role: 'Gardener', mission: 'Keep the beds watered.', canPlan: true, canExecute: false },
  ])

  const ask = async (...words: string[]) =>
    JSON.parse(
      (await nuvroCli.spawnNuvroCliAsync(['member', ...words], { cwd: projectPath, timeoutMs: 60_000 }))
        .stdout,
    )
  await ask('goal-from-mission', 'ada')
  expect(await ask('wake', 'ada')).toMatchObject({
    decision: 'tick',
    active_goal: { title: 'Keep the beds watered.' },
  })
})

test.each([
  ['?!', {}, 'invalid member slug'],
  ['Ada', { slug: '_!' }, 'invalid member slug'],
  ['Nuvro', {}, 'member Nuvro already exists'],
  ['Olni', {}, 'member Olni already exists'],
  ['Home Player', {}, 'member Home Player already exists'],
  [' ', { slug: 'ada' }, 'name is required'],
  ['Ada', { proof: '', stopRule: '' }, 'proof standard is required'],
])('hiring %j with %j is refused, and nothing is written', async (name, more, error) => {
  const { hire, team } = membersAtWork()
  expect(await hire(name, more)).toMatchObject({ ok: false, error })
  expect(existsSync(team())).toBe(false)
})

test('a name in any script can be hired, once', async () => {
  const { hire, slugs } = membersAtWork()
  expect(await hire('Анна')).toMatchObject({ ok: true, member: { name: 'Анна' } })
  for (const name of ['李', 'Анна 2', 'Борис 2']) expect(await hire(name)).toMatchObject({ ok: true })
  expect(await hire('анна')).toMatchObject({ code: 'already_exists' })
  for (const name of ['Jörgen', 'Jürgen']) expect(await hire(name)).toMatchObject({ ok: true })
  expect(await slugs()).toHaveLength(6)
})

test('a hire that could not be written is told, and can be tried again without losing what the folder held', async () => {
  const { hire, write, team, slugs } = membersAtWork()
  write({ 'nuvro/team/ada/logs': 'in the way', 'nuvro/team/ada/lessons.md': 'Water early.' })
  expect(await hire('Ada')).toMatchObject({ ok: false })
  expect(await slugs()).toEqual([])
  rmSync(team('ada/logs'))
  expect(await hire('Ada', { setup: true })).toMatchObject({ ok: true })
  expect(Object.values(readTree(team('ada')))).toEqual(
    expect.arrayContaining(['Water early.', expect.stringContaining('- status: setup_interview')]),
  )
})

test('a description becomes a draft with the skills and apps that it speaks of', async () => {
  const { tarquen, projectPath, write, apps } = membersAtWork()
  write({
    'nuvro/skills/billing/SKILL.md': 'description: Sends invoices',
    'nuvro/skills/dunning/SKILL.md': 'name: late-invoices\ndescription: Chases them',
    'nuvro/skills/pruning/SKILL.md': '',
  })
  apps.push({ slug: 'books', capabilities: ['invoices'] }, { slug: 'maps' })
  const draft = (description: string) => tarquen.draftProjectMember({ projectPath, description })
  expect(
    await draft('Help me chase the late invoices of our customers, politely and every week'),
  ).toMatchObject({
    draft: {
      name: 'Chase Late Teammate',
      slug: 'chase-late-teammate',
      role: 'chase late invoices specialist',
      scope: "Owns chase late invoices specialist's work toward the mission; uses late-invoices, billing.",
      apps: ['books'],
    },
    catalog: { apps: [{ name: 'books' }, { name: 'maps' }] },
  })
  expect((await draft('Help me')).draft).toMatchObject({ name: 'New Teammate', role: 'Help me', skills: [] })
  expect(await draft(' ')).toEqual({ ok: false, error: 'Describe what this teammate should do.' })
})

test('the chats suggest a hire for what keeps coming up, and retiring who is never written to', async () => {
  const { tarquen, projectPath, write, hire, saveChat, clock } = membersAtWork()
  const today = clock.now
  const said = (text: string, times: number, daysAgo = 1) =>
    Array(times).fill({ role: 'user', text, createdAt: today - daysAgo * DAY }) as Message[]
  for (const [name, daysAgo] of Object.entries({ Nuvro: 90, Ada: 50, Bob: 40, Cy: 30, Di: 20 })) {
    clock.now = today - daysAgo * DAY
    await hire(name, { role: name === 'Di' ? 'Scheduling' : 'Gardener' })
  }
  clock.now = today
  write({
    '.nuvro/state/missions.jsonl':
      '{"id":1,"owner":"bob"}\n{"id":2,"owner":"cy"}\n{"id":2,"status":"Failed"}',
  })
  await saveChat('desk', { nuvroContext: { teamMember: 'ada' }, messages: said('My inbox', 9) })
  await saveChat('front', {
    messages: [...said('A meeting', 9), ...said('An e-mail', 9, 15), ...said('Look into this video', 3)],
  })

  const first = await tarquen.teamSuggestions(projectPath)
  expect(first).toMatchObject({
    hire: { id: 'hire:video', name: 'Video librarian', count: 3 },
    retire: { id: 'retire:cy', name: 'Cy', neverMessaged: true, idleDays: expect.toBeOneOf([30, 31]) },
  })
  await saveChat('more', { messages: said('Research', 1) })
  expect(await tarquen.teamSuggestions(projectPath)).toEqual(first)
  clock.now += 60_000
  expect((await tarquen.teamSuggestions(projectPath)).hire).toMatchObject({ id: 'hire:research', count: 4 })
})
