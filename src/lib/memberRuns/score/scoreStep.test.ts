import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { gitProject } from '../../../../test/support/gitProject'
import { readScoreHistory } from '../../pains/productScore/measure'
import { createScoreStep } from './scoreStep'

const missionText = '---\nscore: product\n---\n'
const WORDY = { 'src/A.tsx': '<p>This is where you can see all of your work</p>\n' }
const MENDED = { 'src/A.tsx': '<p>Your work</p>\n' }

/** A tick up to the start of its engine; `finish` is what follows the engine's end. */
async function scoreTick(files: Record<string, string>, telemetry = '') {
  const { home, root, project, git, env, publish, checkoutAt } = gitProject(files)
  publish()
  const telemetryPath = join(home, 'telemetry.jsonl')
  writeFileSync(telemetryPath, telemetry)
  const step = createScoreStep({ isTrusted: true, git, env: { ...env, SECRET_KEY: 'hush' }, telemetryPath })
  const copy = { path: join(home, 'copy'), branch: 'ada', created: true }
  project.run('worktree', 'add', '-b', copy.branch, copy.path)
  const score = (await step.selectProductScore({ root: copy.path, baselineRoot: root, missionText }))!
  const snapshot = await step.scoreGitSnapshot(copy.path)
  async function finish(gitBefore: typeof snapshot | null = snapshot) {
    const decision = await step.finishProductScore({ root, execRoot: copy.path, score, gitBefore })
    return step.settleScoreCopy({ root, member: 'ada', decision, copy, wasCleanupAttempted: false })
  }
  return { root, project, score, finish, copy: checkoutAt(copy.path) }
}

test('a member that has not opted in touches no score', async () => {
  const { root, git, env } = gitProject(WORDY)
  const step = createScoreStep({ isTrusted: true, git, env, telemetryPath: join(root, 'none') })
  expect(await step.selectProductScore({ root, missionText: '# Ada' })).toBeNull()
  expect(existsSync(join(root, '.nuvro'))).toBe(false)
})

test('a change that moves its line is pushed, and its copy removed', async () => {
  const { root, project, score, copy, finish } = await scoreTick(WORDY)
  expect(score.selection.target).toBe(
    'Product score: design_warnings (Design warnings), value 1, pass 0. Make one small change.',
  )
  copy.write(MENDED)
  expect(await finish()).toMatchObject({ reason: 'target_improved', pushed: true, copyRemoved: true })
  expect(project.run('log', '-1', '--format=%s', 'origin/ada')).toBe(
    'ada: product score design_warnings kept',
  )
  expect(await readScoreHistory(root)).toMatchObject([
    { targetId: 'design_warnings', moved: true, changedFiles: ['src/A.tsx'] },
  ])
})

test.each(['pre-commit', 'pre-push'])('a kept change stays in its copy when %s refuses it', async hook => {
  const { root, copy, finish } = await scoreTick(WORDY)
  writeFileSync(join(root, '.git/hooks', hook), '#!/bin/sh\nexit 1\n', { mode: 0o755 })
  copy.write(MENDED)
  expect(await finish()).toMatchObject({ kept: true, pushed: false })
  expect(existsSync(join(copy.path, 'src/A.tsx'))).toBe(true)
})

test.each([
  ['a tracked file', { 'src/b.ts': 'logTelemetry()\n' }, 'src/b.ts: +logTelemetry()'],
  [
    'a new file',
    { 'src/[é].ts': '++ b/tests/product-score/a\naborted : false\n' },
    expect.stringMatching(/^src.*: \+aborted : false$/),
  ],
])('a change to the counting in %s is undone', async (_, files, line) => {
  const { project, copy, finish } = await scoreTick({ ...WORDY, 'src/b.ts': '' })
  copy.write({ ...MENDED, ...files })
  expect(await finish()).toMatchObject({ reason: 'touches_measurement', line, copyRemoved: true })
  expect(project.run('branch', '--all')).not.toContain('ada')
})

test('without a snapshot nothing is kept', async () => {
  const { copy, finish } = await scoreTick(WORDY)
  copy.write(MENDED)
  expect(await finish(null)).toMatchObject({
    reason: 'git_evidence_unavailable',
    outcome: { evidenceError: 'missing pre-run git snapshot' },
  })
})

test.each([
  [
    'fails before, passes after, and sees no credential',
    "assert(require('../../send.cjs') && !process.env.SECRET_KEY, 'telemetry')",
    'confirm_after_release',
  ],
  ['passed before', 'assert(true)', 'needs_repro_test'],
  ['failed only for a missing module', "require('../../new.cjs')", 'needs_repro_test'],
  ['still fails', 'assert(false)', 'needs_repro_test'],
])('a slow line with a test that %s', async (_, body, reason) => {
  const failedTurn = JSON.stringify({ kind: 'turn_end', ok: false, ts: Date.now() })
  const { copy, project, finish } = await scoreTick({ 'send.cjs': 'module.exports = false' }, failedTurn)
  copy.write({
    'send.cjs': 'module.exports = true',
    'new.cjs': '',
    'tests/product-score/failed_chat_turns.test.cjs': `// spends: nothing\nconst assert = require('node:assert')\n${body}`,
  })
  expect(await finish()).toMatchObject({ reason, moved: false })
  expect(project.run('worktree', 'list').split('\n')).toHaveLength(1)
})
