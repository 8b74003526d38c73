import { execFileSync } from 'node:child_process'
import { appendFileSync, existsSync, symlinkSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { gitProject } from '../../../../test/support/gitProject'
import { createScorecards } from './operatorScorecard'

const jsonLines = (...rows: object[]) => rows.map(row => `${JSON.stringify(row)}\n`).join('')
const DAY = '2090-03-01'

/** The day is far in the future, so the project's first commit isn't part of it. */
function desk() {
  const { home, root, project, git, checkoutAt } = gitProject()
  const clock = { now: Date.parse(`${DAY}T12:00:00Z`) }
  const operator = { userId: 'u1', email: 'ann@example.com', username: '../ann' }
  function launch() {
    const cards = createScorecards({
      git,
      home,
      dataFolder: home,
      env: { NUVRO_DEVIN_SESSIONS_DB: join(home, 'devin.db') },
      now: () => clock.now,
    })
    return { ...cards, card: () => cards.buildOperatorScorecard({ workspaceRoot: root, operator }) }
  }
  /** In the statements, `:root` stands for the project. */
  const sql = (file: string, statements: string) =>
    execFileSync('sqlite3', [
      join(home, file),
      statements.replaceAll(':root', () => `'${root.replaceAll("'", "''")}'`),
    ])
  return { home, root, project, clock, launch, sql, inHome: checkoutAt(home) }
}

const review = (task_id: string, value: number, more = {}) => ({
  task_id,
  created_at: `${DAY}T09:00:00Z`,
  action: { event_type: 'reviewed', actor: 'User:U1' },
  reward: { value },
  ...more,
})
const delegated = (count: number, reward: number) =>
  Array.from({ length: count }, (_, id) =>
    review(`t${id}`, reward, { proof: 'ran', state: { owner: 'ada' } }),
  )

test.each([
  [[], 42, 'Needs one closed loop', 'Close one'],
  [[review('a', -10)], 35, 'Needs one closed loop', 'Write a short log'],
  [[review('a', 0.5, { state: { claimed_by: 'ann' } })], 46, 'Needs one closed loop', 'Write a short log'],
  [delegated(8, 1), 89, 'Good progress today', 'Write a short log'],
  [delegated(20, 9), 92, 'Strong progress today', 'Write a short log'],
])('reviews are scored (%#)', async (episodes, score, label, move) => {
  const { project, launch } = desk()
  project.write({ '.nuvro/state/task_episodes.jsonl': jsonLines(...episodes) })
  expect(await launch().card()).toMatchObject({ score, label, nextMove: expect.stringContaining(move) })
})

test("only the person's own day in this project counts, and the card lands in its folder", async () => {
  const { root, project, launch, sql, inHome } = desk()
  project.write({
    '.nuvro/state/task_episodes.jsonl': `{torn\n${jsonLines(
      review('ab-cd-ef-gh', 2, { state: { title: 'Mend the gate' } }),
      review('ab-cd-ef-gh', 1),
      review('b', 9, { action: { event_type: 'reviewed', actor: 'ben' } }),
      review('c', 9, { workspace_root: '/elsewhere' }),
      review('d', 9, { created_at: '2090-02-28T23:59:00Z', proof: DAY }),
    )}`,
    [`nuvro/logs/2090/${DAY}.md`]: '# Today\n---\nPlanted beans\n',
    [`nuvro/runs/run-${DAY}.json`]: '{}',
  })
  const turn = { kind: 'turn_end', cwd: root }
  inHome.write({
    'telemetry.jsonl': jsonLines(
      turn,
      { ...turn, source: 'Claude' },
      { kind: 'turn_end' },
      ...Array(10).fill({ ...turn, kind: 'validation' }),
    ),
  })
  sql('devin.db', `CREATE TABLE sessions (cwd); INSERT INTO sessions VALUES (:root), ('/elsewhere')`)
  const cards = launch()
  const card = await cards.card()
  expect(card).toMatchObject({
    score: 42 + 3 + 4 + 2,
    bestMove: 'Mend the gate',
    evidence: [
      { ref: 'T-ABCDEF', source: '.nuvro/state/task_episodes.jsonl:2' },
      { lines: 1, sample: 'Planted beans' },
      { source: `nuvro/runs/run-${DAY}.json` },
    ],
    aiToolContributions: {
      aiAssistedTasks: 13,
      codexTurns: 1,
      claudeTurns: 1,
      devinSessions: 1,
      badges: ['Codex Validator'],
    },
  })
  expect(await cards.writeOperatorScorecard(card, root)).toBe(
    join(root, '.nuvro/state/operator-scorecards/..-ann.garden.json'),
  )
})

test('goals are counted from both engines, and a transcript is read again only when it has changed', async () => {
  const { home, root, clock, launch, sql, inHome } = desk()
  const goalLine = (condition: string, met: boolean) =>
    jsonLines({ cwd: join(home, 'link'), attachment: { type: 'goal_status', condition, met, tokens: 5 } })
  const transcript = join(home, '.claude/projects/a/s1.jsonl')
  function writeTranscript(text: string) {
    inHome.write({ '.claude/projects/a/s1.jsonl': `{"text":"goal_status"}\n${text}` })
    utimesSync(transcript, 1, 1)
  }
  symlinkSync(root, join(home, 'link'))
  writeTranscript(goalLine('ship', true) + goalLine('ship', false))
  inHome.write({ '.codex/state_5.sqlite': '' })
  const first = launch()
  const { goalSummary } = await first.card()
  expect(goalSummary?.providers).toMatchObject({
    claude: {
      total: 1,
      complete: 1,
      updates: 2,
      project: { total: 1, updates: 2 },
      recent: [{ id: 's1\nship' }],
    },
    codex: { total: 0, error: expect.stringContaining('no such table') },
  })

  sql(
    '.codex/state_5.sqlite',
    `CREATE TABLE threads (id, cwd, updated_at_ms); INSERT INTO threads VALUES ('a', :root, 1);
    CREATE TABLE thread_goals (thread_id, status, tokens_used, updated_at_ms, goal_id, objective, time_used_seconds, created_at_ms);
    INSERT INTO thread_goals (thread_id, status, tokens_used, updated_at_ms) VALUES ('a', 'Met', 7, 1), ('b', 'usage_limited', 1, 2)`,
  )
  expect((await first.card()).goalSummary).toEqual(goalSummary)

  // With the same size and time, it counts as the file that was read, even after a restart.
  await vi.waitUntil(() => existsSync(join(home, 'goal-ingestion-cache.json')))
  writeTranscript(goalLine('aaaa', true) + goalLine('bbbb', false))
  const second = launch()
  expect((await second.card()).goalSummary).toMatchObject({
    totals: { total: 3, complete: 2, open: 1, tokensUsed: 13 },
    project: { total: 2, complete: 2 },
    providers: { codex: { recent: [{ id: 'b' }, { id: 'a' }] } },
  })
  appendFileSync(transcript, goalLine('cccc', false))
  clock.now += 61_000
  expect((await second.card()).goalSummary?.providers.claude).toMatchObject({ total: 3, active: 2 })
})
