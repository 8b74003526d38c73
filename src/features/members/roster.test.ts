import { renameSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { membersAtWork } from '../../../test/support/membersAtWork'
import { memberDetail } from '../../lib/members/roster/memberDetail'

test('the team is the folders with a profile, each with what its files and its runs say', async () => {
  const { tarquen, projectPath, team, write, neighbours, apiJsonCached, logTelemetry } = membersAtWork()
  const event = (id: string) =>
    JSON.stringify({ schema: 'nuvro.tuskel.member_feed_event.v1', id, actor: 'ada', content: 'Done' })
  write({
    'nuvro/team/ada/MEMBER.md': '---\nname: "Ada \\"L\\""\nrole: |\nagent: codex\n  Can-Read: TRUE\n---\n',
    'nuvro/team/ada/now.md': '\ufeff# Now\n<!--\nhidden\n-->\n- Status: busy\n---\n-  Mend   the pump\n',
    'nuvro/team/ada/MISSION.md': '# Mission\n## North Star\n## Jobs\n- Dig',
    'nuvro/team/bob/MEMBER.md': 'can-execute: false',
    'nuvro/team/bob/MISSION.md/unreadable': '',
    'nuvro/team/_archived/MEMBER.md': '',
    'nuvro/team/.cache/MEMBER.md': '',
    'nuvro/team/notes/now.md': '',
    '.nuvro/state/tuskel-feed.jsonl': `${event('old')}\n${event('new')}\n{"torn`,
  })
  symlinkSync(team('ada'), team('twin'))
  neighbours.runs.projectMemberLoopStatus = async (_root, slug, events) =>
    (slug === 'ada' ? { state: 'working', tuskelEvent: events.get(slug) } : null) as never
  neighbours.alwaysOn.rearmProjectMemberAlwaysOnLoops = () => Promise.reject(new Error('no timers'))

  expect(await tarquen.listProjectTeam(projectPath, true)).toMatchObject([
    {
      slug: 'ada',
      name: 'Ada "L"',
      role: '',
      engine: 'codex',
      currentGoal: 'Mend the pump',
      mission: '',
      missionKnown: true,
      canRead: true,
      canPlan: undefined,
      source: 'local',
      fallbackReason: '',
      loopStatus: { state: 'working', tuskelEvent: { id: 'new', member: 'ada' } },
      alwaysOn: { on: false, intervalMinutes: 15 },
    },
    { slug: 'bob', name: 'bob', missionKnown: false, canExecute: false, loopStatus: null },
  ])
  expect(apiJsonCached).not.toHaveBeenCalled()
  expect(logTelemetry).toHaveBeenCalledWith('member_always_on_rearm_failed', { reason: 'no timers' })
  expect(await tarquen.listProjectTeam(team())).toEqual([])

  renameSync(projectPath, `${projectPath}-moved`)
  await expect(tarquen.listProjectTeam(projectPath), 'a team out of reach is not no team').rejects.toThrow()
  renameSync(`${projectPath}-moved`, projectPath)
})

test("the backend's members stand in until the folder has one, who then tells why the backend failed", async () => {
  const { tarquen, projectPath, write, hire, apiJsonCached } = membersAtWork()
  write({ 'nuvro/.config': 'appId = "shop"' })
  const row = {
    member_id: 'agent:Scout 2',
    runtime_agent_id: '0123456789',
    member_type: 'agent',
    mission: 'Look',
  }
  apiJsonCached.mockResolvedValue({ members: [{ ...row, can_read: ' True ' }, null] })
  expect(await tarquen.listProjectTeam(projectPath)).toMatchObject([
    {
      slug: 'agent-scout-2',
      role: 'agent',
      description: 'agent member · runtime 01234567 · active',
      missionKnown: true,
      canRead: true,
      source: 'backend',
    },
    { slug: 'backend-member', name: 'Member', missionKnown: false },
  ])
  expect(apiJsonCached.mock.lastCall).toContain('/api/members?scope=app&scope_id=shop')

  await hire('Ada')
  for (const [statusCode, reason] of [
    [500, '/api/members returned 500: It broke'],
    [404, '/api/members returned 404'],
    [undefined, 'It broke'],
  ]) {
    apiJsonCached.mockRejectedValue(Object.assign(new Error('It\n broke'), { statusCode }))
    expect((await tarquen.listProjectTeam(projectPath)).map(memberDetail)).toEqual([
      `Gardener · Local MEMBER.md · Backend unavailable: ${reason}`,
    ])
  }
})

test('features and the files of a folder are listed, and no slug leads out of it', async () => {
  const { tarquen, projectPath, write, hire } = membersAtWork()
  await hire('Ada')
  write({
    'nuvro/features/frost/idea.md': 'Intro\n# Frost warning  \n> **status:** **in work**\n',
    'nuvro/features/frost/sketches/one.md': '',
    'nuvro/features/frost/.draft': '',
    'nuvro/features/hail/build.md': '',
  })
  expect(await tarquen.listProjectFeatures(projectPath)).toEqual([
    { slug: 'frost', title: 'Frost warning', status: 'in work' },
    { slug: 'hail', title: 'hail', status: '' },
  ])
  const names = async (files: Promise<{ name: string }[]>) => (await files).map(({ name }) => name).join(' ')
  expect(await names(tarquen.listProjectFeatureFiles(projectPath, 'frost'))).toBe('sketches idea.md')
  expect(await names(tarquen.listProjectMemberFiles(projectPath, 'ada'))).toBe(
    'MEMBER.md MISSION.md logs goals.json lessons.md',
  )
  expect(await tarquen.listProjectFeatureFiles(projectPath, '../team')).toEqual([])
  expect(await tarquen.listProjectMemberFiles(projectPath, '..')).toEqual([])
})

test('a bad pod is a warning, and hides no other', async () => {
  const { tarquen, projectPath, write, isTrustedSender } = membersAtWork()
  const pod = (slug: string, more = {}) =>
    JSON.stringify({ version: 1, slug, name: slug, lead: 'ada', ...more })
  const files = {
    a: pod('a', { parent: 'b', members: ['bob', 'Eve', 'bob'], verifier: 'ada', owns: [' x ', 'x', 3] }),
    b: pod('b', { parent: 'a' }).padEnd(65_536),
    c: pod('c').padEnd(65_537),
    d: '{',
    e: '[]',
    f: pod('f', { version: '1' }),
    g: pod('G'),
    h: pod('other'),
    i: pod('i', { name: ' ' }),
    j: pod('j', { lead: 'Ada' }),
    'k.json/inside': pod('k'),
  }
  write(Object.fromEntries(Object.entries(files).map(([stem, text]) => [`nuvro/pods/${stem}.json`, text])))
  symlinkSync('a.json', join(projectPath, 'nuvro/pods/l.json'))

  const { pods, warnings } = await tarquen.listProjectPods(projectPath)
  expect(pods).toMatchObject([
    { slug: 'a', parent: 'b', members: ['ada', 'bob'], owns: ['x'] },
    { slug: 'b', parent: null },
  ])
  expect(warnings.map(({ pod, code }) => `${pod} ${code}`).join(', ')).toBe(
    'c too_large, d bad_json, e not_object, f bad_version, g bad_slug, h slug_mismatch, i missing_name, ' +
      'j missing_lead, l symlink_skipped, b parent_cycle, a verifier_conflict',
  )

  const linked = membersAtWork()
  symlinkSync(join(projectPath, 'nuvro'), join(linked.projectPath, 'nuvro'))
  expect(await linked.tarquen.listProjectPods(linked.projectPath)).toMatchObject({
    pods: [],
    warnings: [{ code: 'symlink_skipped', pod: null }],
  })
  const refused = { ok: false, pods: [], warnings: [] }
  expect(await tarquen.listProjectPods(linked.projectPath)).toEqual({ ...refused, error: 'invalid project' })
  isTrustedSender.mockReturnValue(false)
  expect(await tarquen.listProjectPods(projectPath)).toEqual({ ...refused, error: 'untrusted sender' })
})

test('the team chat starts with one answer, which says where it was cut', async () => {
  const { tarquen, write, saveChat, isTrustedSender } = membersAtWork()
  write(Object.fromEntries(Array.from({ length: 101 }, (_, n) => [`nuvro/team/m${n}/MEMBER.md`, ''])))
  await saveChat('hello')
  const snapshot = await tarquen.getTeamChatBootSnapshot('garden')
  expect(snapshot).toMatchObject({ ok: true, threads: [{ id: 'hello' }], threadsTruncated: false })
  expect([snapshot.team.length, snapshot.rosterTotal, snapshot.rosterTruncated]).toEqual([100, 101, true])
  expect(await tarquen.getTeamChatBootSnapshot('other')).toMatchObject({
    ok: false,
    status: 'invalid_project',
  })
  isTrustedSender.mockReturnValue(false)
  expect(await tarquen.getTeamChatBootSnapshot('garden')).toMatchObject({
    status: 'untrusted_sender',
    team: [],
  })
})
