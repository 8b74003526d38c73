import { execFileSync, spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { gitProject } from '../../../../test/support/gitProject'
import { keepDecision, usesProductScore } from './keepPolicy'
import { findAlreadyBroken, readMainChecks } from './mainChecks'
import { measureProductScore } from './measure'
import { buildLines, pickTarget } from './scoreLines'

const linesOf = (redChecks: number | null, designWarnings: number | null) =>
  buildLines({ redChecks, checkSamples: 3, designWarnings, designSamples: 9, measuredAt: '' })
const tries = (...moves: boolean[]) => moves.map(moved => ({ targetId: 'red_checks', moved }))

test.each([
  ['the heavier line', linesOf(1, 3), [], 'design_warnings'],
  ['the earlier of two that weigh the same', linesOf(2, 5), [], 'red_checks'],
  [
    'not one that was tried three times in vain',
    linesOf(9, 1),
    tries(true, false, false, false),
    'design_warnings',
  ],
  ['one that moved lately', linesOf(9, 1), tries(true, false, false), 'red_checks'],
  ['none that passes or is unmeasured', linesOf(0, null), [], undefined],
])('the target is %s', (_, lines, history, id) => expect(pickTarget(lines, history)?.id).toBe(id))

test.each([
  [linesOf(2, 4), ['src/A.tsx'], 'target_improved'],
  [linesOf(3, 4), [], 'instant_regression'],
  [linesOf(null, 4), [], 'instant_regression'],
  [linesOf(1, 5), [], 'no_movement'],
  [linesOf(1, null), [], 'no_movement'],
  [[], [], 'missing_target'],
  [linesOf(1, 0), ['.\\scripts\\test-a.js'], 'protected_file'],
  [linesOf(1, 0), ['scripts/ship.mjs'], 'protected_file'],
  [linesOf(1, 0), ['src/lib/pains/productScore/designReview/copyRules.ts'], 'protected_file'],
  [linesOf(1, 0), ['src/../a'], 'protected_file'],
])('a change is judged (%#)', (lines, files, reason) => {
  const before = { targetId: 'design_warnings', lines: linesOf(1, 5) }
  expect(keepDecision(before, { lines }, files)).toMatchObject({ reason, kept: reason === 'target_improved' })
})

test.each([
  ['---\r\nname: Ada\r\nscore: "product" # yes\r\n---\r\n', true],
  ['---\n  score: product\n---\n', false],
  ['\n---\nscore: product\n---\n', false],
  ['---\nname: Ada\n---\nscore: product\n', false],
])('%j opts in: %s', (mission, optsIn) => expect(usesProductScore(mission)).toBe(optsIn))

test('checks that fail on main are recorded, and a fix shows in the next measurement', async () => {
  const { root, project, env } = gitProject({
    'a.js': 'process.exit(1)',
    'b.js': 'process.exit(1)',
    'good.js': '',
    'opens.js': '// launches: app\nprocess.exit(1)',
  })
  const search = (...tests: string[]) =>
    findAlreadyBroken({
      repoRoot: root,
      upstream: 'main',
      failing: tests.map(test => ({ test })),
      git: args => ({ ok: spawnSync('git', args, { cwd: root, env }).status === 0 }),
      run: (command, args, options) => ({ ok: spawnSync(command, args, options).status === 0 }),
      inPool: (items, worker) => Promise.all(items.map(worker)),
    })
  expect(await search('a.js', 'good.js', 'opens.js', 'new.js')).toEqual(new Set(['a.js']))
  await search('b.js')
  expect(await readMainChecks(root)).toMatchObject({
    revision: project.run('rev-parse', 'HEAD'),
    checks: { length: 3 },
  })
  expect(String(execFileSync('git', ['worktree', 'list'], { cwd: root }))).not.toContain('ship-base')

  project.write({ 'a.js': '' })
  const { redChecks, target } = await measureProductScore({ root, env, telemetryPath: join(root, 'none') })
  expect(redChecks).toMatchObject({ known: ['a.js', 'b.js'], stillRed: ['b.js'] })
  expect(target).toMatchObject({ id: 'red_checks', value: 1, samples: 2, needsReproTest: false })
})

test('the slow lines come from the last week of real use', async () => {
  const { root, project, env } = gitProject()
  const now = 30 * 86_400_000
  const turns = [
    { ok: true, exitCode: '0', error: null, ts: now - 7 * 86_400_000 },
    { ok: true, aborted: true },
    { exitCode: 2 },
    { error: '' },
    { aborted: true, status: 'app_quit' },
    { ok: false, agentRun: true },
    { ok: false, ts: now + 1 },
    { ok: false, ts: 1 },
  ].map(turn => ({ kind: 'turn_end', ts: now, ...turn }))
  const starts = [1000, 0, 900, 300, -1, null].map(totalMs => ({
    kind: 'team_chat_startup',
    ts: now,
    totalMs,
  }))
  project.write({ log: `${[...turns, ...starts].map(row => JSON.stringify(row)).join('\n')}\n{"torn` })
  const { lines, target } = await measureProductScore({ root, env, now, telemetryPath: join(root, 'log') })
  expect(lines.map(({ value, samples }) => [value, samples])).toEqual([
    [null, 0],
    [null, 0],
    [0.75, 4],
    [600, 4],
  ])
  expect(target).toMatchObject({ id: 'failed_chat_turns', gap: 36.5, needsReproTest: true })
})
