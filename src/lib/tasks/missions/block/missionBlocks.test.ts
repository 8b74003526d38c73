import { existsSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { fakeClaude, fakeClaudeBin } from '../../../../../test/fakes/claude/fakeClaude'
import { type GitCheckout, gitProject } from '../../../../../test/support/gitProject'
import { createGit } from '../../../base/process/git'
import { createProcessCapture, type RunProcessCapture } from '../../../base/process/runProcessCapture'
import { createAskClaude } from '../../../engines/claude/askClaude'
import { createMissionBlocks } from './missionBlocks'
import type { MissionBlockReceipt } from './receipt'

interface Scene {
  project: GitCheckout
  snapshot: string
  clock: { ms: number }
}

/** Runs beside the worker. An answer is run as a program in its place. */
type Meanwhile = (scene: Scene) => unknown

function withRepository(meanwhile: Meanwhile = () => {}) {
  const { root, env, project } = gitProject({ 'beds/beans.md': 'Two rows\n' })
  const claude = fakeClaude()
  const clock = { ms: Date.now() }
  const capture = createProcessCapture({ agentPathEnv: () => env, defaultSpawnCwdAsync: async cwd => cwd! })
  const runProcessCapture: RunProcessCapture = (command, args, options) => {
    const program = command === fakeClaudeBin && meanwhile({ project, snapshot: options!.cwd!, clock })
    return program
      ? capture(process.execPath, ['-e', `${program}`], options)
      : capture(command, args, options)
  }
  const folders = [root, join(root, 'beds')]
  const blocks = createMissionBlocks({
    env: {},
    askClaude: createAskClaude({
      find: async () => fakeClaudeBin,
      env: async () => ({ ...env, ...claude.env }),
      runProcessCapture,
    }),
    runGit: createGit(() => env).runGit,
    safeProjectPathAsync: async path => folders.find(folder => folder === path) ?? null,
    readProjectsAsync: async () =>
      folders.map(path => ({ id: path, kind: 'local', name: '', path, addedAt: 1 })),
    now: () => clock.ms,
  })
  const ended = (asked: object, runId?: string) =>
    vi.waitFor(async () => {
      const receipt = await blocks.readStatus({ ...asked, runId })
      expect(receipt.status).toMatch(/done|error/)
      return receipt as MissionBlockReceipt
    }, 30_000)
  const run = async (asked: object = { projectPath: root }) =>
    ended(asked, (await blocks.start({ prompt: 'Plan the beans', ...asked })).runId)
  return { root, project, claude, blocks, run, ended }
}

test('a plan is made in a snapshot of which nothing stays, one at a time', async () => {
  const { root, project, claude, blocks, ended } = withRepository()
  const asked = { projectPath: root, prompt: 'Plan the beans', context: 'A private note' }
  const [first, second] = await Promise.all([blocks.start(asked), blocks.start(asked)])
  expect(second).toMatchObject({ ok: false, code: 'already_running', runId: first.runId })

  const receipt = await ended(asked, first.runId)
  expect(receipt).toMatchObject({
    ok: true,
    stage: 'Complete',
    output: expect.stringContaining('You said'),
    budget: { actualUsd: 0.01, passed: true },
    verifier: { status: 'passed', worktreeCleanedUp: true },
  })
  expect(JSON.stringify(receipt)).not.toContain('A private note')
  const [{ args = [], message = '', cwd = '' } = {}] = claude.calls()
  expect(args.join(' ')).toContain('--permission-mode plan --tools Read,Glob,Grep --max-budget-usd 0.5')
  expect(message).toContain('Mission: Plan the beans\n\nDocument context:\nA private note\nHard')
  expect(existsSync(dirname(cwd))).toBe(false)
  expect(project.run('worktree', 'list').split('\n')).toHaveLength(1)
})

const prints = (answer: string) => () => `console.log(JSON.stringify(${answer}))`

test.each<[string, Meanwhile]>([
  ['exceeded its $0.50 budget', prints('{ result: "Plan", total_cost_usd: 0.51 }')],
  ['answered more than can be read', prints('{ total_cost_usd: 9, result: "x".repeat(130_000) }')],
  ['returned no plan', prints('{}')],
  ['Not signed in', () => 'console.error("Not signed in"); process.exit(1)'],
  ['source HEAD changed', ({ project }) => project.commit({ 'new.md': 'x' })],
  ['changed its disposable worktree', ({ snapshot }) => writeFileSync(join(snapshot, 'stray.md'), '')],
  ['90-second limit', ({ clock }) => void Object.assign(clock, { ms: clock.ms + 90_000 })],
  [
    'could not be fully cleaned up',
    ({ project, snapshot }) => void project.run('worktree', 'lock', snapshot),
  ],
])('a run is stopped: %s', async (error, meanwhile) => {
  expect(await withRepository(meanwhile).run()).toMatchObject({
    ok: false,
    stage: 'Stopped',
    error: expect.stringContaining(error),
    time: { timedOut: error.includes('limit') },
    worktree: { cleanedUp: !error.includes('cleaned') },
  })
})

test('a document belongs to the innermost project, which must be a whole repository', async () => {
  const { root, run } = withRepository()
  expect(await run({ documentPath: join(root, 'beds/beans.md') })).toMatchObject({
    projectPath: join(root, 'beds'),
    error: 'Mission must start at the saved project root.',
  })
})

test('what can’t be started or found says why, and holds up nothing', async () => {
  const { root, project, blocks } = withRepository()
  const asked = { projectPath: root, prompt: 'Plan' }
  project.write({ nuvro: 'a file in the folder’s place' })
  const answers = [
    await blocks.start({ ...asked, prompt: ' ' }),
    await blocks.start({ prompt: 'Plan', documentPath: '/elsewhere/a.md' }),
    await blocks.start(asked),
    await blocks.start(asked),
    await blocks.readStatus({ ...asked, runId: '../x' }),
    await blocks.readStatus({ ...asked, runId: 'x' }),
  ]
  expect(answers.map(({ error }) => error)).toEqual([
    'Type a mission first.',
    'Open this document inside a saved local project first.',
    expect.stringContaining('ENOTDIR'),
    expect.stringContaining('ENOTDIR'),
    'Invalid mission run.',
    'Mission receipt not found.',
  ])
})
