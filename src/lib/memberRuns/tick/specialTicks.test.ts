import { existsSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { buildScript } from '../../../../test/support/sampleScript/build'
import { EXECUTE, ticksAtWork } from '../../../../test/support/ticks/ticksAtWork'

test('a member keeps working on its saved model, learns, and moves to the fast lane at its limit', async () => {
  const { tick, engine, project, state, home } = await ticksAtWork()
  await buildScript(join(home, 'app'), 'scripts/nuvro-fast-runner.ts')
  const keepWorking = () => tick(...EXECUTE, '--keep-working', '--agent', 'claude')
  const switchOn = () => {
    const ada = { enabledAt: new Date(), continuousChoice: { agent: 'claude', model: 'claude-sonnet-4' } }
    project.write({ '.nuvro/state/member-loops.json': JSON.stringify({ members: { ada } }) })
  }
  const own = { agent: 'claude', model: 'claude-sonnet-4', model_source: 'saved_teammate' }
  switchOn()
  engine('echo "Approach tried: looking"')
  expect(await keepWorking()).toMatchObject({
    brain: own,
    max_wall_seconds: 21_600,
    preferred_engine_hold: null,
  })
  expect(state('learning')).toMatchObject([{ approach: 'looking', outcome: 'no_change' }])

  engine('echo "You have hit your weekly limit"; exit 1')
  const { preferred_engine_hold } = await keepWorking()
  expect(preferred_engine_hold).toMatchObject({ engine: 'claude' })

  engine(`echo '{"type":"result","ok":true,"output":"Done"}'`)
  expect(await keepWorking()).toMatchObject({
    status: 'operated',
    brain: { agent: 'nuvro', model: 'fast', model_source: 'nuvro_credit_fallback' },
    stderr: expect.stringContaining('The teammate model claude-sonnet-4 is unavailable. Using Nuvro Fast.'),
    preferred_engine_hold,
  })

  switchOn()
  expect(await keepWorking()).toMatchObject({ brain: own })
})

test('a model that was named by hand and refused waits for the person instead of being bought again', async () => {
  const { tick, engine, state } = await ticksAtWork()
  const keepWorking = () => tick(...EXECUTE, '--keep-working', '--codex-model', 'old')
  const asked = {
    reason: 'model_unavailable',
    needs_user: true,
    ask: expect.stringContaining('cannot use old'),
  }
  engine(`echo '{"type":"error","error":{"code":"model_not_found"}}'; exit 1`)
  expect(await keepWorking()).toMatchObject({ ...asked, exit: 1, status: 'failed' })
  expect(await keepWorking()).toMatchObject({ ...asked, exit: 0, status: 'waiting' })
  expect(state('spend').runs).toBe(1)
})

test('a live proof reads in the shared checkout, without a lease or a worktree', async () => {
  const { tick, root, state } = await ticksAtWork()
  expect(await tick(...EXECUTE, '--live-proof')).toMatchObject({
    status: 'live_proof',
    agent: { cwd: root, sandbox: 'read-only', bypass_sandbox: false },
    run_progress: { evidence: 'not_isolated' },
    target_backoff: { consecutive_failures: 0 },
  })
  expect(state('activity')).toBeUndefined()
})

test('a tick clears old receipts away, as nobody else may do it', async () => {
  const { tick, root, project } = await ticksAtWork()
  const receipts = Array.from({ length: 31 }, (_, index) => `nuvro/runs/wake-2025-01-01T${10 + index}Z.json`)
  for (const [index, receipt] of receipts.entries()) {
    project.write({ [receipt]: '{}' })
    utimesSync(join(root, receipt), index, index)
  }
  await tick(...EXECUTE, '--live-proof')
  expect(receipts.filter(receipt => !existsSync(join(root, receipt)))).toEqual([receipts[0]])
})

test('a member on the product score waits without a line, loses a change to the measuring, and ships a gain', async () => {
  const { tick, engine, project, publish } = await ticksAtWork({
    'nuvro/team/ada/MISSION.md': '---\nscore: product\n---\n',
  })
  expect(await tick(...EXECUTE)).toMatchObject({ status: 'waiting', reason: 'no_product_score_target' })

  project.commit({ 'src/A.tsx': '<p>This page shows you all the roses that grow in here.</p>\n' })
  const colleague = publish()
  engine('echo "logTelemetry()" > src/A.tsx')
  const rejected = await tick(...EXECUTE)
  expect(rejected).toMatchObject({
    product_score: { reason: 'touches_measurement' },
    agent: { bypass_sandbox: false },
  })
  expect([existsSync(rejected.execution_worktree.path), project.run('branch')]).toEqual([false, '* main'])

  engine('echo "<p>Roses</p>" > src/A.tsx')
  const kept = await tick(...EXECUTE)
  expect(kept).toMatchObject({ useful_change: true, product_score: { pushed: true, copyRemoved: true } })
  colleague.run('fetch')
  expect(colleague.run('show', `origin/${kept.execution_worktree.branch}:src/A.tsx`)).toBe('<p>Roses</p>')
})

test('in a folder that nobody trusts, neither the tool nor the engine has git run the folder’s programs', async () => {
  const { home, project, tool, engine, seen, tick } = await ticksAtWork()
  writeFileSync(join(home, '.tarquen/trusted-folders.json'), '{}')
  writeFileSync(join(home, 'monitor'), `#!/bin/sh\ntouch "${home}/ran"\n`, { mode: 0o755 })
  project.run('config', 'core.fsmonitor', join(home, 'monitor'))
  tool(`git status >/dev/null; echo '{"decision":"tick"}'`)
  engine(`git status >/dev/null; touch "${home}/worked"`)
  await tick(...EXECUTE)
  await seen('worked')
  expect(existsSync(join(home, 'ran'))).toBe(false)
})
