import { mkdirSync, readFileSync, renameSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { readTree } from '../../../test/support/cloudFolders/trees'
import { membersAtWork } from '../../../test/support/membersAtWork'
import { temporaryFolder } from '../../../test/support/temporaryFolder'

/** Ada, with her desk, its earlier messages and a chat that the person has archived, and Bob with his desk. */
async function twoTeammates() {
  const at = membersAtWork()
  const { tarquen, projectPath, threads } = at
  await at.hire('Ada Byron', { slug: 'ada' })
  await at.hire('Bob')
  await at.saveChat('desk_garden_team_ada')
  await at.saveChat('desk_garden_team_bob')
  await at.saveChat('old', { nuvroContext: { teamMember: 'ada' }, archivedAt: 3 })
  await at.saveChat('kept', { nuvroContext: { keptFromMember: 'ada' }, archivedAt: 4 })
  const tasksFile = '.nuvro/state/tasks.projection.json'
  return {
    ...at,
    archive: (slug: string, more = {}) => tarquen.archiveProjectMember({ projectPath, slug, ...more }),
    restore: (archiveId: unknown) =>
      tarquen.restoreProjectMember({ projectPath, archiveId: String(archiveId) }),
    remove: (archiveId: unknown, confirmation: string) =>
      tarquen.deleteArchivedMember({ projectPath, archiveId: String(archiveId), confirmation }),
    rename: (slug: string, name: string) => tarquen.renameProjectMember({ projectPath, slug, name }),
    archived: () => tarquen.listArchivedMembers({ projectPath }),
    /** When each chat was archived. */
    chats: async () =>
      Object.fromEntries(
        (await threads.listThreadsAsync('garden')).map(chat => [chat.id, chat.archivedAt ?? null]),
      ),
    giveTasks: (...tasks: object[]) => at.write({ [tasksFile]: JSON.stringify({ tasks }) }),
    tasks: () => JSON.parse(readFileSync(join(projectPath, tasksFile), 'utf8')).tasks,
  }
}

const refusal = (error: string) => ({ ok: false, error })

test('a teammate goes into the archive with her chats, comes back as she was, and is deleted only by name', async () => {
  const { archive, restore, remove, archived, chats, slugs, hire, team, write, clock } = await twoTeammates()
  const before = { files: readTree(team('ada')), chats: await chats() }

  const { archiveId } = await archive('ada')
  expect(await slugs()).toEqual(['bob'])
  expect((await archived()).members).toMatchObject([{ archiveId, slug: 'ada', name: 'Ada Byron' }])
  expect(await chats()).toEqual({
    desk_garden_team_ada: clock.now,
    old: clock.now,
    kept: clock.now,
    desk_garden_team_bob: null,
  })
  expect(await archive('ada')).toEqual(refusal('This teammate is already archived'))
  expect(await hire('Ada')).toEqual(
    refusal('Restore the archived teammate first, or choose a different identity'),
  )

  expect(await restore(archiveId)).toEqual({ ok: true, slug: 'ada' })
  expect({ files: readTree(team('ada')), chats: await chats() }).toEqual(before)

  const again = (await archive('ada')).archiveId
  write({ 'nuvro/team/ada/MEMBER.md': 'Made by hand' })
  expect(await restore(again)).toEqual(refusal('A teammate with this identity already exists'))
  expect(await remove(again, 'AdaByron')).toEqual(refusal('Type the teammate name to confirm deletion'))
  expect(Object.keys(await chats())).toHaveLength(4)
  expect(await remove(again, ' ada BYRON ')).toEqual({ ok: true, slug: 'ada' })
  expect(await chats()).toEqual({ desk_garden_team_bob: null })
  expect(readTree(team('_archived'))).toEqual({})
})

test.each([
  [{ taskAction: 'stop' }, [{ status: 'failed' }, { status: 'failed' }]],
  [{ taskAction: 'reassign', target: 'bob' }, [{ claimed_by: 'bob' }, { claimed_by: 'bob' }]],
])('her open tasks need a choice first: %j', async (choice, settled) => {
  const { tarquen, projectPath, archive, giveTasks, tasks, slugs, neighbours } = await twoTeammates()
  const switchOff = vi.spyOn(neighbours.alwaysOn, 'switchOff')
  const open = [
    { id: 't1', title: 'Dig' },
    { id: 't2', title: 'Sow' },
  ]
  const others = [
    { id: 't3', status: 'Done', owner: 'ada' },
    { id: 't4', status: 'claimed', claimed_by: 'bob', owner: 'ada' },
  ]
  giveTasks({ ...open[0], claimed_by: 'ada' }, { ...open[1], metadata: { assigned_to: 'ada' } }, ...others)

  expect(await tarquen.previewMemberRemoval({ projectPath, slug: 'ada' })).toEqual({ ok: true, tasks: open })
  expect(await archive('ada')).toMatchObject({
    ...refusal('Choose what happens to their active work'),
    tasks: open,
  })
  expect(switchOff).not.toHaveBeenCalled()
  expect(await archive('ada', choice)).toMatchObject({ ok: true })
  expect(tasks()).toMatchObject([...settled, ...others])
  expect(switchOff).toHaveBeenCalledOnce()
  expect(await slugs()).toEqual(['bob'])
})

type Team = Awaited<ReturnType<typeof twoTeammates>>

test.each<[string, (team: Team) => unknown, object?]>([
  ['Choose another teammate', () => {}, { taskAction: 'reassign', target: 'ada' }],
  ['nuvro: the task store is locked by another process', ({ tool }) => tool.fail({ 'task list': 'refuses' })],
  ['Could not check active work', ({ tool }) => tool.fail({ 'task list': 'does nothing' })],
  ['Could not stop task', ({ tool }) => tool.fail({ 'task done': 'does nothing' })],
  ['invalid task id', ({ giveTasks }) => giveTasks({ id: '--all', owner: 'ada' })],
  [
    'Stop or reassign this teammate’s active mission before removing them',
    ({ write }) => write({ '.nuvro/state/missions.jsonl': '{"id":"m","owner":"ada","status":"running"}' }),
  ],
  [
    'Could not stop background work',
    ({ neighbours }) => vi.spyOn(neighbours.runs, 'stopMemberLoopProcess').mockResolvedValue({ ok: false }),
  ],
  [
    'Background work is still stopping. Try again shortly',
    ({ neighbours, clock }) =>
      vi.spyOn(neighbours.runs, 'hasMemberRun').mockImplementation(() => {
        clock.now += 6000
        return true
      }),
  ],
  [
    'Active work changed. Review it before archiving this teammate',
    ({ neighbours, giveTasks }) =>
      vi.spyOn(neighbours.runs, 'stopMemberLoopProcess').mockImplementation(async () => {
        giveTasks({ id: 't1', owner: 'ada' }, { id: 't2', owner: 'ada' })
        return { ok: true }
      }),
  ],
  [
    'The disk is full',
    ({ threads }) => {
      const update = threads.updateThreadFile
      vi.spyOn(threads, 'updateThreadFile')
        .mockImplementationOnce(update)
        .mockRejectedValueOnce(new Error('The disk is full'))
    },
  ],
])(
  'she stays, with her files and chats, after "%s"',
  async (error, prepare, choice = { taskAction: 'stop' }) => {
    const at = await twoTeammates()
    const state = async () => [readTree(at.team()), await at.chats()]
    const before = await state()
    at.giveTasks({ id: 't1', owner: 'ada' })
    prepare(at)
    expect(await at.archive('ada', choice)).toEqual(refusal(error))
    expect(await state()).toEqual(before)
    expect(at.memberLifecycle.isLocked(at.projectPath, 'ada')).toBe(false)
  },
)

test('she is locked from before her run is stopped, and moved only when it has ended', async () => {
  const { archive, slugs, neighbours, memberLifecycle, projectPath } = await twoTeammates()
  const run = vi.spyOn(neighbours.runs, 'hasMemberRun').mockReturnValue(true)
  const archiving = archive('ada')
  await vi.waitUntil(() => run.mock.calls.length > 1, 30_000)
  expect(['ada', 'bob'].map(slug => memberLifecycle.isLocked(projectPath, slug))).toEqual([true, false])
  await expect(memberLifecycle.rename(projectPath, 'ada', 'Eve')).rejects.toThrow('Teammate is being updated')
  expect(await slugs()).toEqual(['ada', 'bob'])
  run.mockReturnValue(false)
  expect(await archiving).toMatchObject({ ok: true })
})

test('a teammate whose chats can not come back stays in the archive for the next try', async () => {
  const { archive, restore, archived, chats, slugs, threads } = await twoTeammates()
  const before = await chats()
  const { archiveId } = await archive('ada')
  vi.spyOn(threads, 'updateThreadFile').mockRejectedValueOnce(new Error('The disk is full'))
  expect(await restore(archiveId)).toEqual(refusal('The disk is full'))
  expect((await archived()).members).toMatchObject([{ archiveId }])
  expect(await restore(archiveId)).toEqual({ ok: true, slug: 'ada' })
  expect([await chats(), await slugs()]).toEqual([before, ['ada', 'bob']])
})

test('the home teammate is hidden instead of moved, and the front door stays', async () => {
  const { archive, restore, remove, archived, write, slugs } = await twoTeammates()
  write({ 'nuvro/team/home-player/MEMBER.md': '' })
  expect(await archive('nuvro')).toEqual(refusal('Nuvro stays as the workspace front door'))
  const { archiveId } = await archive('home-player', { name: ' Olni ' })
  expect(await archived()).toMatchObject({ homeHidden: true, members: [{ name: 'Olni', home: true }] })
  expect(await restore('home-player')).toEqual(refusal('Restore Olni from his archive first'))
  await remove(archiveId, 'olni')
  expect(await archived()).toMatchObject({ homeHidden: true, members: [] })
  await restore('home-player')
  expect(await archived()).toMatchObject({ homeHidden: false })
  expect(await slugs()).toContain('home-player')
})

test('folders of earlier releases are in the archive; strays and forgeries are not', async () => {
  const { archived, restore, write, slugs } = await twoTeammates()
  write({
    'nuvro/team/_archived/old-tom-2024-05-01-2/MEMBER.md': '# Old Tom\n',
    'nuvro/team/_archived/photos/MEMBER.md': '# Photos\n',
    'nuvro/team/_archived/door/.member-archive.json': '{"slug":"nuvro"}',
    'nuvro/team/_archived/up/.member-archive.json': '{"slug":"../up"}',
    'nuvro/team/_archived/home/.member-archive.json': '{"slug":"eve","home":true}',
  })
  expect((await archived()).members).toMatchObject([{ slug: 'old-tom', name: 'Old Tom' }])
  expect(await restore('up')).toEqual(refusal('Invalid archived member'))
  expect(await restore('../bob')).toEqual(refusal('Invalid member identity'))
  await restore('old-tom-2024-05-01-2')
  expect(await slugs()).toContain('old-tom')
})

test.each([
  ['nuvro', 'Nuvro folder must not be a link'],
  ['nuvro/team', 'Member folder is outside the workspace'],
  ['nuvro/team/_archived', 'Archive folder must not be a link'],
  ['nuvro/team/ada', 'Member folder must not be a link'],
])('nothing is moved through a link at %s', async (path, error) => {
  const { archive, projectPath, team } = await twoTeammates()
  const outside = join(temporaryFolder(), 'outside')
  mkdirSync(team('_archived'))
  renameSync(join(projectPath, path), outside)
  symlinkSync(outside, join(projectPath, path))
  const before = readTree(outside)
  expect(await archive('ada')).toEqual(refusal(error))
  expect(readTree(outside)).toEqual(before)
})

test.each([
  [
    '---\n# a comment\nname: Ada\n---\n# Ada\n# Notes',
    '---\n# a comment\nname: "\\"$&\\""\n---\n# "$&"\n# Notes',
  ],
  ['---\r\nrole: x\r\n---\r\nname: kept', '---\r\nname: "\\"$&\\""\r\nrole: x\r\n---\r\nname: kept'],
  ['# Ada\n', '---\nname: "\\"$&\\""\n---\n\n# "$&"\n'],
])('a new name is written into %j, and all else stays', async (profile, renamed) => {
  const { tarquen, projectPath, write, team } = membersAtWork()
  write({ 'nuvro/team/ada/MEMBER.md': profile })
  const answer = await tarquen.renameProjectMember({ projectPath, slug: 'ada', name: ' "$&" ' })
  expect(answer).toEqual({ ok: true, slug: 'ada', name: '"$&"' })
  expect(readTree(team('ada'))).toEqual({ 'MEMBER.md': renamed })
})

test('not every teammate can be given every name at any time', async () => {
  const { rename, hire, neighbours, team } = await twoTeammates()
  neighbours.runs.hasMemberRun = (_root, slug) => slug === 'bob'
  mkdirSync(team('twin'))
  symlinkSync(team('ada/MEMBER.md'), team('twin/MEMBER.md'))
  for (const [slug, name, error] of [
    ['bob', 'Rob', 'Sleep this teammate before renaming while work is running'],
    ['ada', 'Ada\nrole: boss', 'Choose a name between 1 and 80 characters'],
    ['nuvro', 'Door', 'This teammate has a fixed name'],
    ['twin', 'Eve', 'Member profile must be a regular file'],
    ['ada', 'bob', 'A teammate with this name exists already'],
    ['ada', 'Olni', 'A teammate with this name exists already'],
  ] as const) {
    expect(await rename(slug, name)).toEqual(refusal(error))
  }
  await rename('ada', 'Eve')
  expect(await hire('Eve')).toMatchObject({ ok: false, code: 'already_exists' })
})
