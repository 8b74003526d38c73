import { execSync } from 'node:child_process'
import { mkdirSync, readFileSync, realpathSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../../../../test/support/temporaryFolder'
import type { Project } from '../../../../types'
import { createGit } from '../../../base/process/git'
import { createProcessCapture } from '../../../base/process/runProcessCapture'
import { TEAM_NOT_TRUSTED } from '../../../security/folderTrust/folderTrust'
import { createImprovementRuns } from './improvementRuns'

const GIT = 'git -c user.name=Ada -c user.email=ada@example.com'
const NOW = 'nuvro/team/zoë/now.md'

afterEach(() => vi.unstubAllEnvs())

/** A repository with one commit after `prepare`, and a Codex that runs `work` in the shell. */
function workshop({ prepare = 'true', work = 'true', env = {}, isTrusted = true }) {
  const folder = realpathSync(temporaryFolder())
  vi.stubEnv('TMPDIR', folder)
  const [root, codex] = [join(folder, 'shop'), join(folder, 'codex')]
  mkdirSync(join(root, 'nuvro/team/zoë'), { recursive: true })
  const shell = (command: string) => execSync(command, { cwd: root, encoding: 'utf8', stdio: 'pipe' })
  shell(`echo a > a.txt; echo b > b.txt; echo idle > ${NOW}; ${prepare}`)
  shell(`git init -b main; git add -A; ${GIT} commit -m first`)
  writeFileSync(codex, `#!/bin/sh\necho 'a warning' >&2\n${work}\n`, { mode: 0o755 })
  const agentPathEnv = () => ({ PATH: process.env.PATH, HOME: folder })
  const runs = createImprovementRuns({
    env,
    runGit: createGit(agentPathEnv).runGit,
    runProcessCapture: createProcessCapture({ agentPathEnv, defaultSpawnCwdAsync: async cwd => cwd! }),
    projects: {
      safeProjectPathAsync: async path => (String(path).startsWith(root) ? String(path) : null),
      readProjectsAsync: async () => [{ kind: 'local', path: root } as Project],
    },
    mayTeamWork: async () => isTrusted,
    codex: {
      find: async () => codex,
      resolveModel: async () => 'gpt',
      env: async () => agentPathEnv(),
    },
  })
  return { root, shell, runs, improve: (path = root) => runs.runLocalCodexImprovementOnce(path) }
}

test('a change waits in its worktree, and the checkout gains only the receipt', async () => {
  const manyLogs = 'for n in $(seq 10 99); do mkdir -p nuvro/team/m$n; echo x > nuvro/team/m$n/now.md; done'
  const { root, shell, runs, improve } = workshop({
    work: `${manyLogs}; git mv a.txt c.txt; echo x > 'z é.txt'`,
  })
  shell(`echo busy > ${NOW}`)
  const run = await improve(join(root, 'nuvro'))
  expect(run).toMatchObject({ status: 'candidate_ready', decision: 'review_candidate', projectPath: root })
  expect(run.preflight?.generatedStateChanges).toEqual([NOW])
  expect(JSON.parse(readFileSync(run.receiptPath!, 'utf8')).reviewableFilesChanged).toEqual([
    'c.txt',
    'z é.txt',
  ])
  expect(readFileSync(join(run.worktreePath!, 'c.txt'), 'utf8')).toBe('a\n')
  expect(shell('git status --short').trim().split('\n')).toEqual([
    expect.stringContaining('now.md'),
    '?? nuvro/runs/',
  ])

  const older = join(root, 'nuvro/runs/local-codex-improve-z.json')
  writeFileSync(older, '{"status":')
  utimesSync(older, 1, 1)
  expect(await runs.loadLatestLocalCodexImproveReceipt()).toEqual(run)
})

test('Codex doesn’t start in a project that isn’t trusted', async () => {
  const { improve, runs } = workshop({ isTrusted: false, work: 'echo x > new.txt' })
  expect(await improve()).toMatchObject({ status: 'blocked', error: TEAM_NOT_TRUSTED })
  expect(await runs.loadLatestLocalCodexImproveReceipt()).toBeNull()
})

test('the self-tests’ fake leaves a candidate without Codex', async () => {
  const { improve } = workshop({ work: 'exit 1', env: { TARQUEN_FAKE_LOCAL_CODEX_IMPROVE: '1' } })
  expect(await improve()).toMatchObject({ status: 'candidate_ready', model: 'fake-local-codex' })
  expect(await improve('/elsewhere')).toMatchObject({ ok: false, status: 'blocked' })
})

const failingGate = `echo '{"scripts":{"self:improve:gate":"echo too slow >&2; exit 1"}}' > package.json`

test.each([
  ['changes nothing', {}, { status: 'no_change', holdReason: 'no_candidate_changes' }],
  [
    'changes only notes',
    { work: `echo x > ${NOW}` },
    { status: 'no_change', holdReason: 'generated_state_only' },
  ],
  ['fails', { work: 'exit 3' }, { status: 'failed', failedGate: 'codex', error: 'a warning' }],
  [
    'takes too long',
    { work: 'sleep 60', env: { TARQUEN_LOCAL_CODEX_IMPROVE_TIMEOUT_MS: '50' } },
    { failedGate: 'codex', error: expect.stringContaining('timed out') },
  ],
  ['leaves white space', { work: `echo 'a ' > a.txt` }, { status: 'failed', failedGate: 'diff_check' }],
  [
    'does not pass the gate',
    { prepare: failingGate, work: 'echo c > a.txt' },
    { failedGate: 'verifier', error: expect.stringContaining('too slow') },
  ],
])('a Codex that %s is held', async (_, setUp, outcome) => {
  expect(await workshop(setUp).improve()).toMatchObject({ decision: 'hold', ...outcome })
})

test.each([
  ['echo x > a.txt', 'Commit, stash, or discard 1 tracked source change before'],
  ['git mv a.txt c.txt; rm b.txt', 'Commit, stash, or discard 2 tracked source changes before'],
  [
    `echo x > a.txt; ${GIT} stash; echo y > a.txt; ${GIT} commit -am y; git stash pop || true`,
    'Resolve 1 conflicted file before',
  ],
  ['rm -rf .git', 'not a git repository'],
])('after `%s` no run begins', async (command, reason) => {
  const { shell, improve } = workshop({})
  shell(command)
  expect(await improve()).toMatchObject({
    status: 'blocked',
    worktreePath: '',
    error: expect.stringContaining(reason),
  })
})
