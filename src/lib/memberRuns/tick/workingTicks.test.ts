import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { fakeAcp } from '../../../../test/fakes/acp/fakeAcp'
import { ADA_BRANCH, EXECUTE, ticksAtWork } from '../../../../test/support/ticks/ticksAtWork'
import { memberOperateProgressFromLine } from '../memberRuns'

const COMMITS = 'echo roses > a.md; git add a.md; git commit -qm Roses'
const LINGERS = 'trap "exit 143" TERM; touch "$HOME/running"; sleep 60 & wait'
const STOP = { '.nuvro/state/member-loops/ada.stop.json': '{}' }
const RUN = ['ada', '--json', '--no-prime', ...EXECUTE]

test("work lands on the member's branch, is told everywhere, and leaves the shared checkout alone", async () => {
  const { tick, engine, project, root, home, read, state } = await ticksAtWork({
    'nuvro/team/ada/feedback.md': '- [ ] nothing queued\n- [x] Dig\n  - [ ] Plant\n',
  })
  const shared = () => [project.run('rev-parse', 'HEAD'), statSync(join(root, '.git/index')).mtimeMs]
  const before = shared()
  engine(`cat > "$HOME/prompt"; ${COMMITS}; printf 'Planted.\\n\\nInbox: done\\n'`)
  const done = await tick(...EXECUTE)

  expect(done).toMatchObject({
    exit: 0,
    status: 'operated',
    ending: 'changed',
    useful_change: true,
    run_progress: { real_change: true },
  })
  expect([project.run('show', `${ADA_BRANCH}:a.md`), shared()]).toEqual(['roses', before])
  expect(readFileSync(join(home, 'prompt'), 'utf8')).toBe(done.composed_prompt)
  expect(done.composed_prompt).toContain(`isolated checkout at ${done.execution_worktree.path}:`)
  expect(done.stderr.split('\n').map(memberOperateProgressFromLine)).toContainEqual({
    kind: 'phase',
    text: 'Working on: Plant',
  })
  expect(readFileSync(done.member_log_path, 'utf8')).toMatch(
    /^# ada — [\d-]+\n\n- \d\d:\d\d operate operated \(codex:gpt-5.6-sol\) - Water the roses - receipt: nuvro\/runs\//,
  )
  expect(JSON.parse(read('nuvro/team/runs.jsonl'))).toMatchObject({ outcome: 'landed', useful: true })
  expect(read('nuvro/team/ada/feedback.md')).toBe('- [ ] nothing queued\n- [x] Dig\n  - [x] Plant\n')
  expect(done.external_tuskel_post).toMatchObject({ attempted: true, reason: 'cli_missing' })
  expect([state('spend').runs, state('activity').outcome.statusLabel, state('lock')]).toEqual([
    1,
    'Done',
    undefined,
  ])

  engine('true')
  expect(await tick(...EXECUTE)).toMatchObject({
    useful_change: false,
    progress_head: done.progress_head,
    execution_worktree: { reused: true },
    target_backoff: { consecutive_failures: 1 },
  })
})

test('a project that is a folder of a larger repository is worked on in that folder, by its own notes', async () => {
  const { start, engine, root, home, project } = await ticksAtWork()
  project.commit({ 'app/nuvro/team/ada/MEMBER.md': '# Ada\n', 'app/seeds.md': 'Beans\n' })
  const tick = () => start(RUN, {}, join(root, 'app')).ended
  engine('pwd > "$HOME/cwd"; echo Sown > nuvro/team/ada/now.md; git add -A; git commit -qm Notes')
  const noted = await tick()
  expect(noted).toMatchObject({ exit: 0, useful_change: false, run_progress: { real_change: false } })
  expect(readFileSync(join(home, 'cwd'), 'utf8').trim()).toBe(join(noted.execution_worktree.path, 'app'))
  expect(noted.composed_prompt).toContain(`isolated checkout at ${noted.execution_worktree.path}/app:`)

  engine('echo Peas >> seeds.md; git commit -qam Peas')
  expect(await tick()).toMatchObject({
    useful_change: true,
    run_progress: { commits: [{ kind: 'real', real_paths: ['app/seeds.md'] }] },
  })
})

test('two checkouts of one repository, open as two projects, never have a member at work twice', async () => {
  const { start, engine, home, root, project, seen } = await ticksAtWork()
  project.run('worktree', 'add', '../second')
  engine(LINGERS)
  const { child, ended } = start(RUN)
  await seen('running')
  expect(await start(RUN, {}, join(home, 'second')).ended).toMatchObject({
    exit: 0,
    status: 'skipped',
    reason: 'member_already_running',
  })
  child.kill('SIGTERM')
  await ended
  expect(readdirSync(join(root, '.git')).filter(name => name.endsWith('.lock'))).toEqual([])
})

test("a second tick is skipped, and the person's Stop ends the first and keeps its work", async () => {
  const { tick, engine, project, seen } = await ticksAtWork()
  engine(`${COMMITS}; ${LINGERS}`)
  const first = tick(...EXECUTE)
  await seen('running')
  expect(await tick(...EXECUTE)).toMatchObject({
    exit: 0,
    status: 'skipped',
    reason: 'member_already_running',
  })
  project.write(STOP)
  expect(await first).toMatchObject({
    exit: 0,
    status: 'stopped',
    reason: 'operator_stopped',
    ending: 'stopped',
    useful_change: false,
  })
  expect(project.run('show', `${ADA_BRANCH}:a.md`)).toBe('roses')
})

test('a Stop that comes before the engine keeps it from starting', async () => {
  const { tick, tool, state } = await ticksAtWork()
  tool(`touch ${Object.keys(STOP)}; echo '{"decision":"tick"}'`)
  expect(await tick(...EXECUTE)).toMatchObject({
    ending: 'asleep',
    execution_worktree: { cleanup: { removed: true } },
  })
  expect(state('spend')).toBeUndefined()
})

test('the wall ends an engine, whatever status it chooses, and the reason tells what it left', async () => {
  const { tick, engine } = await ticksAtWork()
  engine(`touch b.md; ${LINGERS}`)
  expect(await tick(...EXECUTE, '--max-wall', '2')).toMatchObject({
    exit: 1,
    status: 'timed_out',
    reason:
      'killed after 2s wall clock (exit 143); member branch carries 1 uncommitted file(s) (new this tick)',
  })
})

test('a signal leaves a receipt while the engine runs, and none before; never a lease', async () => {
  const { start, tool, engine, project, seen, state } = await ticksAtWork()
  engine(LINGERS)
  const working = start(RUN)
  await seen('running')
  working.child.kill()
  const stopped = await working.ended
  expect(stopped).toMatchObject({
    exit: 1,
    status: 'stopped',
    reason: expect.stringMatching(/^stopped early/),
  })

  tool(`kill $PPID; echo '{"decision":"tick"}'`)
  expect(await start(RUN).ended).toMatchObject({ exit: 143, stdout: '' })
  expect([state('latest').receipt_path, state('lock')]).toEqual([stopped.receipt_path, undefined])
  expect(project.run('status', '--porcelain')).toBe('')
})

test("after a kill, the next tick's engine starts only when the last one has gone", async () => {
  const { start, tick, engine, seen, state } = await ticksAtWork()
  engine('trap "" TERM; echo $$ > "$HOME/pid"; touch "$HOME/running"; sleep 60')
  const killed = start(RUN)
  await seen('running')
  // A slow keeper, as on a busy machine.
  const { keeper_pid } = state('lock')
  process.kill(keeper_pid, 'SIGSTOP')
  setTimeout(() => process.kill(keeper_pid, 'SIGCONT'), 1500)
  killed.child.kill('SIGKILL')
  await killed.ended

  engine('! ps -o stat= -p $(cat "$HOME/pid") | grep -v Z')
  expect(await tick(...EXECUTE)).toMatchObject({ status: 'operated' })
})

test('Devin does its work in a session of the Agent Client Protocol', async () => {
  const { start, project } = await ticksAtWork()
  expect(await start([...RUN, '--agent', 'devin'], fakeAcp().env).ended).toMatchObject({
    useful_change: true,
    agent: { transport: 'acp' },
    stderr: expect.stringContaining('Edit: notes/ada.md'),
  })
  expect(project.run('show', `${ADA_BRANCH}:notes/ada.md`)).toContain('Water the roses')
})

test('Devin is started again after a dropped connection, paid anew, unless Stop comes in the wait', async () => {
  const { start, engine, state, project } = await ticksAtWork()
  const devin = (delay: string) =>
    start([...RUN, '--agent', 'devin'], {
      TARQUEN_MEMBER_OPERATE_DEVIN_TRANSPORT: 'print',
      TARQUEN_MEMBER_OPERATE_DEVIN_RETRY_DELAY_SECONDS: delay,
    }).ended
  engine(
    'case "$*" in *"before it dropped:"*Half) exit;; esac; echo Half; echo "Connection error" >&2; exit 1',
  )
  expect(await devin('0')).toMatchObject({
    status: 'operated',
    agent: { retried: true, retry_first_output: 'Half' },
  })
  expect(state('spend').runs).toBe(2)

  const waiting = devin('600')
  await vi.waitUntil(() => JSON.stringify(state('activity')).includes('retrying once in 600s'), 15_000)
  project.write(STOP)
  expect(await waiting).toMatchObject({ reason: 'operator_stopped', agent: { retried: false } })
  expect(state('spend').runs).toBe(3)
})
