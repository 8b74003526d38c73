import {
  cpSync,
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { type GitCheckout, gitProject } from '../../../../test/support/gitProject'
import { cleanupMemberOperateWorktree } from './cleanUpWorktree'
import { inspectMemberOperateWorktree } from './inspectWorktree'
import { prepareMemberOperateWorktree, type WorktreeRequest } from './prepareWorktree'
import { isOwnedMemberWorktreePath } from './readGrant'
import { executionWorktreeRecord } from './worktreeRecord'

const BRANCH = 'codex/member-operate/ada'
const MARK = `branch.${BRANCH}.nuvro-member-operate`
const POLICY = '.nuvro/state/alpha-scout-spending-policy.json'

function setUp() {
  const repository = gitProject()
  const { git, root, checkoutAt } = repository
  const prepare = (request?: Partial<WorktreeRequest>) =>
    prepareMemberOperateWorktree(git, { root, member: 'ada', ...request })

  async function isolate(request?: Partial<WorktreeRequest>) {
    const isolation = await prepare(request)
    if (!isolation.ok) throw new Error(isolation.error)
    const place = { worktreePath: isolation.path, branch: isolation.branch, baseHead: isolation.base_head }
    return {
      ...checkoutAt(isolation.path),
      isolation,
      inspect: () => inspectMemberOperateWorktree(git, place),
      cleanUp: (member = 'ada') => cleanupMemberOperateWorktree(git, { ...place, root, member }),
    }
  }
  return { ...repository, prepare, isolate }
}

test('a worktree holds only commits, and goes without a trace when nothing was produced', async () => {
  const { home, project, isolate } = setUp()
  project.write({ 'draft.md': 'not committed' })
  const ada = await isolate()
  expect(executionWorktreeRecord(ada.isolation)).toMatchObject({
    isolated: true,
    path: join(home, '.agent-worktrees/garden/ada-operate'),
    branch: BRANCH,
    base: 'HEAD',
    base_source: 'local_head',
    fetch: { attempted: false },
    created: true,
    resumed_branch: false,
  })
  expect(readdirSync(ada.path).sort()).toEqual(['.git', 'README.md'])
  expect(statSync(dirname(ada.path)).mode & 0o777).toBe(0o700)
  expect(await ada.cleanUp('kim')).toMatchObject({ removed: false, reason: 'not_owned' })
  expect(await ada.cleanUp()).toMatchObject({
    removed: true,
    reason: 'nothing_produced',
    branch_deleted: true,
  })
  expect(existsSync(ada.path)).toBe(false)
  expect(project.run('config', '--list') + project.run('branch')).not.toContain('member-operate')
})

test('members who start together are cut from the fresh remote branch, also while it is out of reach', async () => {
  const { home, project, publish, isolate } = setUp()
  const colleague = publish()
  colleague.commit({ 'new.md': 'new' })
  colleague.run('push')
  const published = {
    base: 'origin/main',
    base_source: 'remote_default',
    base_head: colleague.run('rev-parse', 'HEAD'),
  }
  expect((await isolate()).isolation).toMatchObject({ ...published, fetch: { ok: true } })

  rmSync(join(home, 'origin.git'), { recursive: true })
  const members = ['kim', 'lee', 'max', 'noa']
  for (const { isolation } of await Promise.all(members.map(member => isolate({ member }))))
    expect(isolation).toMatchObject({
      ...published,
      fetch: { ok: false, error: expect.stringContaining('origin.git') },
    })
  expect(project.run('config', '--get-regexp', 'nuvro-member-operate').split('\n')).toHaveLength(5)
})

test('work is resumed: as it lies, in the middle of a rebase, and after its folder was lost', async () => {
  const { home, project, checkoutAt, isolate } = setUp()
  const ada = await isolate()
  ada.commit({ 'README.md': 'Roses\n' })
  const reused = { path: ada.path, created: false, reused: true }
  expect((await isolate()).isolation).toMatchObject(reused)

  project.commit({ 'README.md': 'Tulips\n' })
  expect(() => ada.run('rebase', 'main')).toThrow()
  expect((await isolate()).isolation).toMatchObject(reused)

  rmSync(ada.path, { recursive: true })
  // The person's own checkout lies on a disk that isn't connected.
  project.run('worktree', 'add', '../disk')
  const disk = checkoutAt(join(home, 'disk'))
  disk.write({ 'mine.md': 'mine' })
  disk.run('add', '-A')
  renameSync(disk.path, join(home, 'away'))
  expect((await isolate()).isolation).toMatchObject({ path: ada.path, created: true, resumed_branch: true })
  expect(readFileSync(join(ada.path, 'README.md'), 'utf8')).toBe('Roses\n')
  renameSync(join(home, 'away'), disk.path)
  expect(disk.run('status', '--short')).toBe('A  mine.md')
})

test('a member goes on with its own work when the person moves the project, alone or with all beside it', async () => {
  const { home, root, checkoutAt, isolate } = setUp()
  const ada = await isolate()
  ada.write({ 'draft.md': 'draft' })
  const orchard = join(home, 'orchard')
  renameSync(root, orchard)
  const moved = await isolate({ root: orchard })
  expect(moved.isolation).toMatchObject({ path: ada.path, reused: true })
  expect(await moved.inspect()).toMatchObject({ dirty: ['?? draft.md'] })

  renameSync(orchard, root)
  await isolate()
  checkoutAt(home).write({ 'new/a.md': '' })
  for (const name of ['garden', '.agent-worktrees']) renameSync(join(home, name), join(home, 'new', name))
  const along = await isolate({ root: join(home, 'new/garden') })
  expect(along.path).toBe(join(home, 'new/.agent-worktrees/garden/ada-operate'))
  expect(await along.inspect()).toMatchObject({ dirty: ['?? draft.md'] })
})

test('a copy of the project never works in the checkouts of the original', async () => {
  const { home, root, isolate } = setUp()
  const ada = await isolate()
  ada.commit({ 'README.md': 'Roses\n' })
  cpSync(root, join(home, 'twin'), { recursive: true })
  const twin = await isolate({ root: join(home, 'twin') })
  twin.commit({ 'README.md': 'Tulips\n' })
  expect((await isolate({ root: join(home, 'twin') })).path).toBe(twin.path)
  expect((await isolate()).path).toBe(ada.path)
  expect(readFileSync(join(ada.path, 'README.md'), 'utf8')).toBe('Roses\n')
})

test('a branch whose work has landed follows the project, and one with work of its own is not moved', async () => {
  const { project, isolate } = setUp()
  const ada = await isolate()
  ada.commit({ 'beds.md': 'Roses\n' })
  project.run('merge', BRANCH)
  project.commit({ 'beds.md': 'Roses and tulips\n' })
  // What lies there unfinished stays.
  ada.write({ 'draft.md': 'draft' })
  expect((await isolate()).isolation).toMatchObject({ reused: true, newer_commits: 0 })
  expect(readFileSync(join(ada.path, 'beds.md'), 'utf8')).toBe('Roses and tulips\n')
  expect(await ada.inspect()).toMatchObject({ dirty: ['?? draft.md'] })

  ada.commit({ 'draft.md': 'done' })
  const head = ada.run('rev-parse', 'HEAD')
  project.commit({ 'beds.md': 'Tulips\n' })
  expect((await isolate()).isolation).toMatchObject({ newer_commits: 1 })
  expect(ada.run('rev-parse', 'HEAD')).toBe(head)
})

test('a hook of the repository that fails after the checkout costs no run', async () => {
  const { root, isolate } = setUp()
  writeFileSync(join(root, '.git/hooks/post-checkout'), '#!/bin/sh\nexit 1\n', { mode: 0o755 })
  expect((await isolate()).isolation).toMatchObject({ created: true })
})

test('a checkout in which git was killed is made anew instead of being resumed', async () => {
  const { project, prepare, isolate } = setUp()
  project.commit({ '.gitattributes': 'z.md filter=kills\n', 'z.md': 'last\n' })
  // The filter's parent checks out, and its grandparent adds the worktree.
  project.run('config', 'filter.kills.smudge', 'kill -9 $(ps -o ppid= -p $PPID) $PPID')
  expect(await prepare()).toMatchObject({ code: 'worktree_add_failed' })
  expect(project.run('worktree', 'list')).toContain('ada-operate')

  project.run('config', '--unset', 'filter.kills.smudge')
  const ada = await isolate()
  expect(await ada.inspect()).toMatchObject({ dirty: [] })
  expect(project.run('worktree', 'list').split('\n')).toHaveLength(2)
})

test('a folder in the way is left alone, and a fresh copy has a branch of its own', async () => {
  const { home, checkoutAt, isolate } = setUp()
  checkoutAt(home).write({ '.agent-worktrees/garden/ada-operate/mine.md': 'mine' })
  const ada = await isolate()
  expect(ada.path).toMatch(/ada-operate-\w+$/)
  const { isolation } = await isolate({ fresh: true, previous: ada.isolation })
  expect(isolation).toMatchObject({ created: true, branch: expect.stringMatching(/\/ada-\w+$/) })
})

test('a submodule’s worktree lies beside the repository around it, not in that one', async () => {
  const { home, project, checkoutAt, isolate } = setUp()
  checkoutAt(home).run('init', 'estate')
  const estate = checkoutAt(join(home, 'estate'))
  estate.run('-c', 'protocol.file.allow=always', 'submodule', 'add', project.path, 'beds')
  const root = join(estate.path, 'beds')
  const ada = await isolate({ root })
  expect(ada.path).toBe(join(home, '.agent-worktrees/beds/ada-operate'))
  expect((await isolate({ root })).isolation).toMatchObject({ path: ada.path, reused: true })
})

test('the fetch before runs no program of a submodule that isn’t checked out', async () => {
  const { home, project, checkoutAt, publish, isolate } = setUp()
  checkoutAt(home).run('init', 'beds')
  const beds = checkoutAt(join(home, 'beds'))
  beds.commit({ 'a.md': 'old' })
  project.run('config', 'protocol.file.allow', 'always')
  project.run('-c', 'protocol.file.allow=always', 'submodule', 'add', beds.path)
  project.run('commit', '-m', 'Add the beds')
  const colleague = publish()
  beds.commit({ 'a.md': 'new' })
  colleague.run('update-index', '--cacheinfo', `160000,${beds.run('rev-parse', 'HEAD')},beds`)
  colleague.run('commit', '-m', 'Take the new beds')
  colleague.run('push')
  rmSync(join(project.path, 'beds'), { recursive: true })
  const program = `touch '${home}/ran'; git-upload-pack`
  project.run('config', '--file', '.git/modules/beds/config', 'remote.origin.uploadpack', program)

  expect((await isolate()).isolation.fetch).toMatchObject({ ok: true })
  expect(existsSync(join(home, 'ran'))).toBe(false)
})

test.each<[string, (project: GitCheckout) => unknown]>([
  ['not_a_git_repo', ({ path }) => rmSync(join(path, '.git'), { recursive: true })],
  ['no_base_ref', ({ run }) => run('checkout', '--orphan', 'empty')],
  ['branch_not_owned', ({ run }) => run('branch', BRANCH)],
  ['worktree_not_owned', ({ run }) => [run('checkout', '-b', BRANCH), run('config', MARK, 'ada')]],
  ['worktree_add_failed', ({ run }) => run('branch', 'codex')],
])('%s leaves no worktree', async (code, arrange) => {
  const { home, project, prepare } = setUp()
  arrange(project)
  expect(await prepare()).toMatchObject({ ok: false, isolated: false, code })
  expect(existsSync(join(home, '.agent-worktrees/garden/ada-operate'))).toBe(false)
})

test.each<[string, (worktree: GitCheckout) => unknown]>([
  ['a new file', ({ write }) => write({ 'a.md': 'a' })],
  ['a commit', ({ commit }) => commit({ 'a.md': 'a' })],
  [
    'a file that git ignores',
    ({ path, run, write }) => {
      write({ '../ignored': 'a.md', 'a.md': 'a' })
      run('config', 'core.excludesFile', join(path, '../ignored'))
    },
  ],
  ['a commit on no branch', ({ run, commit }) => [run('checkout', '--detach'), commit({ 'a.md': 'a' })]],
])('cleaning up keeps %s', async (_, work) => {
  const ada = await setUp().isolate()
  work(ada)
  expect(await ada.cleanUp()).toMatchObject({ removed: false, reason: 'work_produced' })
  expect(existsSync(join(ada.path, 'a.md'))).toBe(true)
})

test('an inspection lists each change once, and its digest moves with every edit', async () => {
  const ada = await setUp().isolate()
  ada.commit({ 'gone.md': 'soon gone' })
  ada.run('mv', 'README.md', 'READ ME.md')
  rmSync(join(ada.path, 'gone.md'))
  ada.write({ 'né.md': 'one' })
  const first = await ada.inspect()
  expect(first).toMatchObject({
    dirty: ['R  README.md -> READ ME.md', ' D gone.md', '?? né.md'],
    dirty_count: 3,
    commits_ahead: 1,
  })
  expect(await ada.inspect()).toEqual(first)
  ada.write({ 'né.md': 'two' })
  expect(await ada.inspect()).not.toEqual(first)
})

test('the spending policy is copied in, is no work, and is never written through a link', async () => {
  const { home, project, prepare, isolate } = setUp()
  project.write({ [POLICY]: '{"usd":1}' })
  const ada = await isolate()
  expect(ada.isolation.operator_state_synced).toEqual([POLICY])
  expect(statSync(join(ada.path, POLICY)).mode & 0o777).toBe(0o600)
  expect(await ada.inspect()).toMatchObject({ produced: false })

  rmSync(join(ada.path, '.nuvro'), { recursive: true })
  symlinkSync(home, join(ada.path, '.nuvro'))
  expect(await prepare()).toMatchObject({ ok: false, isolated: true, code: 'operator_policy_sync_failed' })
  expect(existsSync(join(home, 'state'))).toBe(false)
})

test('only what really lies in a marked worktree may be read', async () => {
  const { git, home, root, project, isolate } = setUp()
  const [ada, bot] = [await isolate(), await isolate({ member: 'QA_bot' })]
  project.run('worktree', 'add', '../other')
  symlinkSync(join(home, '.gitconfig'), join(ada.path, 'link'))
  const mayRead = (...path: string[]) => isOwnedMemberWorktreePath(git, join(...path), ['/nowhere', root])
  expect([await mayRead(ada.path, 'README.md'), await mayRead(bot.path)]).toEqual([true, true])
  expect([await mayRead(ada.path, 'link'), await mayRead(home, 'other/README.md')]).toEqual([false, false])
  project.run('config', MARK, 'kim')
  expect(await mayRead(ada.path, 'README.md')).toBe(false)
})
