import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { gitProject } from '../../../../test/support/gitProject'
import { inspectMemberLoopGitDrift } from './gitDrift'
import { syncMemberLoopMain } from './repoSync'

/** One commit waits here, and a colleague has pushed another. */
function diverged(theirFile = 'theirs.md') {
  const { git, root, project, publish } = gitProject()
  const colleague = publish()
  colleague.commit({ [theirFile]: 'theirs' })
  colleague.run('push')
  project.commit({ 'ours.md': 'ours' })
  const head = () => project.run('rev-parse', 'HEAD')
  return { git, root, project, head, start: head(), sync: () => syncMemberLoopMain(git, root) }
}

test('without a remote nothing is counted and nothing attempted', async () => {
  const { git, root } = gitProject()
  expect(await syncMemberLoopMain(git, root)).toMatchObject({
    attempted: false,
    drift: {
      branch: 'main',
      local_unpushed_commits: null,
      line: 'Local unpushed commits and commits behind origin/main could not be counted.',
    },
  })
})

test('work lands from the published branch only, and never over uncommitted files', async () => {
  const { git, root, project, sync } = diverged()
  project.run('checkout', '--detach')
  expect(await sync()).toMatchObject({ attempted: false, drift: { branch: null, local_unpushed_commits: 1 } })

  project.run('checkout', 'main')
  project.write({ 'ours.md': 'being edited' })
  expect(await sync()).toMatchObject({
    held: true,
    failed_step: 'rebase',
    detail: 'uncommitted files prevent a safe rebase',
  })
  expect((await inspectMemberLoopGitDrift(git, root)).line).toBe(
    '1 local commit is unpushed; the live checkout is 1 commit behind origin/main.',
  )

  project.commit({ 'ours.md': 'edited' })
  expect(await sync()).toMatchObject({
    landed: true,
    drift: { line: '0 local commits are unpushed; the live checkout is 0 commits behind origin/main.' },
  })
})

test('a conflict holds and puts the checkout back', async () => {
  const { head, start, sync } = diverged('ours.md')
  expect(await sync()).toMatchObject({ held: true, failed_step: 'rebase', drift: { branch: 'main' } })
  expect(head()).toBe(start)
})

test.each([
  ['an edit', '', true],
  ['a commit', 'git commit -qam meanwhile', false],
])('a refused push keeps %s made meanwhile', async (_, command, isPutBack) => {
  const { root, head, start, sync } = diverged()
  const hook = `#!/bin/sh\necho meanwhile > README.md\n${command}\nexit 1\n`
  writeFileSync(join(root, '.git/hooks/pre-push'), hook, { mode: 0o755 })
  expect(await sync()).toMatchObject({ held: true, landed: false, failed_step: 'push' })
  expect([readFileSync(join(root, 'README.md'), 'utf8'), head() === start]).toEqual([
    'meanwhile\n',
    isPutBack,
  ])
})
