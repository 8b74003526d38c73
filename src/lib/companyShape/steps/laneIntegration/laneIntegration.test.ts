import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { liveBatch, stepsAtWork } from '../../../../../test/support/batchSteps'
import { writeTree } from '../../../../../test/support/cloudFolders/trees'
import type { Step } from '../frame/step'
import { laneIntegrationStep } from './laneIntegration'
import { localCommands } from './localCommands'

const OPEN_PR = { number: 67, state: 'OPEN', targetBranch: 'master', headSha: 'b1' }

/**
 * Replaces Ruby and Python: reads each given file, and fails if one is missing or broken. As pytest, it finds no tests.
 */
const CHECKER = `#!/bin/sh
check=$2
shift 2
for file; do text=$(cat "$file") && [ "$text" != broken ] || exit 1; done
[ "$check" != pytest ] || exit 5`

function laneWith(files: Record<string, string | null>, checker = CHECKER) {
  const batch = liveBatch()
  batch.openPull(67, files)
  for (const name of ['ruby', 'python3']) writeFileSync(join(batch.tools, name), checker, { mode: 0o755 })
  function preflight() {
    const fields = { backendMasterSha: batch.masterSha(), prs: [OPEN_PR] }
    batch.receipt('preflight', fields)
    batch.receipt('preflight', fields)
  }
  preflight()
  return { ...batch, preflight, worktrees: () => readdirSync(`${batch.backend.path}-worktrees`) }
}

test('a lane is merged and checked in a worktree that goes again; deleted files are not checked', async () => {
  const files = { '-é.yml': 'a: 1\n', 'old.py': null, 'tests/a.py': 'pass\n' }
  const { run, backend, worktrees, openPull, masterSha } = laneWith(files)
  const { exitStatus, receipt } = await run(laneIntegrationStep)
  expect(receipt).toMatchObject({
    status: 'local-integration-clean',
    currentWithLatestPreflight: true,
    changedFiles: Object.keys(files),
    checks: [
      { label: 'yaml-parse', files: ['-é.yml'] },
      { label: 'py-compile', files: ['tests/a.py'] },
      { label: 'diff-check' },
      { label: 'pytest-changed-tests', files: ['tests/a.py'] },
    ],
    nextSafeCommand: { command: 'npm run feedback-batch:lane-packet -- --lane lane-a-scheduler' },
  })
  expect([exitStatus, worktrees(), backend.run('rev-parse', 'HEAD')]).toEqual([0, [], masterSha()])
  expect(readFileSync(receipt.reportPath, 'utf8')).toContain(
    '- pytest-changed-tests: pass\n- cleanup: generated worktree removed\n',
  )

  // The author has rewritten the pull request.
  openPull(67, { 'app.py': 'broken\n' })
  expect(await run(laneIntegrationStep, '--no-report --keep-worktree')).toMatchObject({
    exitStatus: 1,
    receipt: { blockers: ['Python compile failed for lane changes'], reportPath: null },
  })
  expect(worktrees()).toHaveLength(1)
})

test('a ref that another run is fetching does not fail the lane', async () => {
  const { run, backend } = laneWith({ 'a.txt': 'A\n' })
  // The ref is locked at the first attempt; when origin is asked again, the other run has finished.
  const lock = join(backend.path, '.git/refs/remotes/origin/pr/67.lock')
  writeTree(backend.path, { '.git/refs/remotes/origin/pr/67.lock': '' })
  const asked = join(backend.path, '.git/asked')
  const serve = `echo >> "${asked}"; [ $(wc -l < "${asked}") -lt 3 ] || rm -f "${lock}"; git upload-pack`
  backend.run('config', 'remote.origin.uploadpack', serve)
  const { receipt } = await run(laneIntegrationStep)
  expect(receipt.status).toBe('local-integration-clean')
  expect(receipt.commands).toContainEqual(expect.objectContaining({ label: 'fetch-pr-67', ok: false }))
})

test('a master that moved holds the lane, unless a target is named; then the lane conflicts with it', async () => {
  const { run, masterSha, moveMaster, preflight, worktrees } = laneWith({ 'README.md': 'Ours\n' })
  const [before, after] = [masterSha(), moveMaster({ 'README.md': 'Theirs\n' })]
  expect(await run(laneIntegrationStep)).toMatchObject({
    exitStatus: 2,
    receipt: {
      blockers: [expect.stringContaining(`advanced to ${after} after preflight target ${before};`)],
      worktreeCleanup: { skippedReason: 'worktree path does not exist' },
    },
  })
  expect(await run(laneIntegrationStep, `--target-sha ${before}`)).toMatchObject({
    exitStatus: 0,
    receipt: { currentWithLatestPreflight: false },
  })
  preflight()
  expect(await run(laneIntegrationStep)).toMatchObject({
    exitStatus: 1,
    receipt: { blockers: ['local merge failed for PR #67: README.md'], conflictFiles: ['README.md'] },
  })
  expect(worktrees()).toEqual([])
})

test("two pull requests merge one after the other, without the person's hooks, name or key", async () => {
  const { run, root, home, backend, openPull, masterSha } = laneWith({ 'a.txt': 'A blank too many \n' })
  openPull(68, { 'b.txt': 'B\n' })
  writeTree(home, { '.gitconfig': '[user]\nuseConfigOnly=true\n[commit]\ngpgSign=true\n' })
  writeFileSync(join(backend.path, '.git/hooks/pre-merge-commit'), '#!/bin/sh\nexit 1', { mode: 0o755 })
  const place = { root, backendRoot: backend.path, worktreePath: join(home, 'trial') }
  const twoPrs: Step = {
    ...laneIntegrationStep,
    async work({ command }) {
      const trial = await localCommands(command, {
        ...place,
        prs: [67, 68],
        target: masterSha(),
        isTargetGiven: false,
      })
      return { exitStatus: 0, receipt: () => ({ ...trial }) }
    },
  }
  expect((await run(twoPrs)).receipt).toMatchObject({
    changedFiles: ['a.txt', 'b.txt'],
    blockers: ['git diff --check failed for lane changes'],
  })
})

test('a worktree that stays behind fails a clean run', async () => {
  const { run } = laneWith({ 'app.py': '' }, '#!/bin/sh\ngit worktree lock "$PWD"')
  expect(await run(laneIntegrationStep)).toMatchObject({
    exitStatus: 1,
    receipt: { status: 'local-integration-clean', blockers: ['failed to remove generated proof worktree'] },
  })
})

test('a stop in the middle of a check removes the worktree and leaves no receipt', async () => {
  const { run, root, home, worktrees } = laneWith(
    { 'app.py': '' },
    '#!/bin/sh\ntouch "$HOME/checking"\nexec sleep 100',
  )
  const stop = new AbortController()
  const running = run(laneIntegrationStep, [], stop.signal)
  await vi.waitUntil(() => existsSync(join(home, 'checking')), 20_000)
  stop.abort(new Error('Stopped.'))
  await expect(running).rejects.toThrow('Stopped.')
  expect(worktrees()).toEqual([])
  expect(readdirSync(join(root, 'nuvro/runs')).join()).not.toContain('lane-integration')
})

test('what is wrong before any command runs, in order', async () => {
  const { run, receipt, write } = stepsAtWork()
  expect(await run(laneIntegrationStep, '--lane lane-x')).toMatchObject({
    exitStatus: 1,
    receipt: { status: 'unknown-lane', worktreeCleanup: { skippedReason: 'no worktree path' } },
  })
  expect(await run(laneIntegrationStep)).toMatchObject({
    exitStatus: 2,
    receipt: {
      commands: [],
      blockers: [
        'missing latest preflight receipt',
        'latest preflight receiptPath is required',
        'missing latest preflight backend master SHA',
        'missing target backend master SHA',
        'latest preflight receipt is not fresh',
        'PR #67 is not open (UNKNOWN)',
        'PR #67 targets unknown, not master',
        'PR #67 is missing head SHA',
      ],
    },
  })
  const copy = write(
    'copy.json',
    readFileSync(receipt('preflight', { backendMasterSha: 'a1', prs: [OPEN_PR] }), 'utf8'),
  )
  expect((await run(laneIntegrationStep, ['--preflight-receipt', copy])).receipt.blockers).toEqual([
    'latest preflight receiptPath must match the provided receipt file',
    'latest backend master has not repeated across preflight receipts',
  ])
})

const CONFLICT = 'CONFLICT (content): Merge conflict in a.py\r\n'

test.each([
  [{}, 0, { checks: [{ label: 'fixture-diff-check' }], worktreeCleanup: { skippedReason: 'fixture mode' } }],
  [{ fetchedBackendMasterSha: 'c1' }, 2, { commands: [{ stdout: 'c1' }], checks: [] }],
  [
    { commands: [{ label: 'merge', status: 1, stdout: CONFLICT, stderr: CONFLICT }] },
    1,
    { blockers: ['fixture lane integration command failed: a.py'] },
  ],
])('the fixture %j', async (fixture, exitStatus, receipt) => {
  const { run, write } = stepsAtWork({ TEAM_HUB_RECEIPT_ONLY: 'true' })
  const preflight = { receiptPath: 'p.json', backendMasterSha: 'a1', prs: [OPEN_PR] }
  write('lane.json', { preflight, ...fixture })
  expect(
    await run(laneIntegrationStep, '--fixture lane.json --preflight-receipt p.json --target-sha a1'),
  ).toMatchObject({
    exitStatus,
    receipt: { mode: 'fixture', reportPath: null, ...receipt },
  })
})
