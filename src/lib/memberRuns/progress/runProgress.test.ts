import { expect, test } from 'vitest'
import { type GitCheckout, gitProject } from '../../../../test/support/gitProject'
import { snapshotRunGitEvidence } from './headReflog'
import { isMemberNotePath } from './routinePaths'
import { classifyRunProgress } from './runProgress'

const NOTE = 'nuvro/team/ada/now.md'
const plan = (first = 'first', last = 'last') => ({ 'plan.md': `${first}\n2\n3\n4\n5\n${last}\n` })

/** `ada` is the member's worktree, which has one commit of an earlier run; `main` is where others work. */
type Run = (ada: GitCheckout, main: GitCheckout) => void

async function judge(run: Run) {
  const { git, home, project, checkoutAt } = gitProject(plan())
  project.run('worktree', 'add', '../ada')
  project.run('config', 'diff.noprefix', 'true')
  const ada = checkoutAt(`${home}/ada`)
  ada.commit({ 'earlier.md': 'earlier' })
  const before = await snapshotRunGitEvidence(git, ada.path)
  run(ada, project)
  const progress = await classifyRunProgress(git, { worktreePath: ada.path, member: 'ada', before })
  expect(ada.run('status', '--porcelain')).toBe('')
  return progress
}

test.each<[string, string[], Run]>([
  ['notes', ['note_only'], ada => ada.commit({ [NOTE]: 'resting', 'nuvro/logs/today.md': 'rested' })],
  ['a note amended onto earlier work', ['note_only'], ada => ada.commit({ [NOTE]: 'done' }, '--amend')],
  ['a merge of others’ work', [], (ada, main) => [main.commit(plan('theirs')), ada.run('merge', 'main')]],
  [
    'a reverted commit',
    ['discarded', 'discarded'],
    ada => [ada.commit(plan('mine')), ada.run('revert', 'HEAD')],
  ],
  [
    'a commit that was reset',
    ['discarded'],
    ada => [ada.commit(plan('mine')), ada.run('reset', '--hard', 'HEAD~')],
  ],
  ['a deletion', ['real'], ada => [ada.run('rm', 'plan.md'), ada.commit({})]],
  [
    'a deletion that was reset',
    ['discarded'],
    ada => [ada.run('rm', 'plan.md'), ada.commit({}), ada.run('reset', '--hard', 'HEAD~')],
  ],
  [
    'a commit rebased onto edits nearby',
    ['real'],
    (ada, main) => [
      ada.commit(plan('mine')),
      main.commit(plan('first', 'theirs')),
      ada.run('rebase', 'main'),
    ],
  ],
  [
    'a commit that a merge overwrote',
    ['discarded'],
    (ada, main) => [
      ada.commit(plan('mine')),
      main.commit(plan('theirs')),
      ada.run('merge', '-Xtheirs', 'main'),
    ],
  ],
  [
    'an edit of what came in during the run',
    ['unattributed'],
    (ada, main) => [main.commit({ 'new.md': 'a' }), ada.run('merge', 'main'), ada.commit({ 'new.md': 'b' })],
  ],
  [
    'odd names and bytes',
    ['real'],
    ada => ada.commit({ ':(top) é*.txt': Buffer.from('caf\xe9 \n', 'latin1') }),
  ],
])('%s: %j', async (_, kinds, run) => {
  const { ok, real_change, commits } = await judge(run)
  expect([ok, real_change, commits.map(({ kind }) => kind)]).toEqual([true, kinds.includes('real'), kinds])
})

test('a large commit counts all its paths and lists twenty', async () => {
  const files = Object.fromEntries(Array.from({ length: 30 }, (_, n) => [`beds/${n}.md`, `bed ${n}`]))
  const { commits } = await judge(ada => ada.commit({ ...files, [NOTE]: 'planted' }))
  expect(commits).toMatchObject([{ kind: 'real', paths: 31, real_paths: { length: 20 } }])
})

test('a log that was rewritten is no evidence', async () => {
  const progress = await judge(ada => [
    ada.run('reflog', 'expire', '--expire=all', 'HEAD'),
    ada.commit(plan('mine')),
  ])
  expect(progress).toMatchObject({ ok: false, reason: 'reflog_discontinuous', real_change: false })
})

test.each([
  ['./nuvro/team/ada/logs/2026-01-02.md', true],
  ['nuvro/team/ada/Handoff-kim.md', true],
  ['nuvro/team/ada/sub/.chat.md.1.ab.tmp', true],
  ['nuvro/runs/member-wake-ada-1.json', true],
  ['nuvro/team/ada/MISSION.md', false],
  ['nuvro/team/ada/sub/now.md', false],
  ['nuvro/team/kim/now.md', false],
])('%s is a note of ada: %s', (path, isNote) => {
  expect(isMemberNotePath(path, 'ada')).toBe(isNote)
})
