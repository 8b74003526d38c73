import { cpSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { fixWorkerAtWork } from '../../../../../test/support/fixWorkerAtWork'
import { regressionPathOf } from '../job'
import { checkpointFileOf } from './records'
import { findNativeRetryEvidence } from './retryEvidence'

test('a rejected fix goes back to the builder with its review', async () => {
  const { work, jobFor, origin, claude } = await fixWorkerAtWork()
  const { outcome, reports } = await work(jobFor('boil it carelessly', { target: 'project' }))
  expect(outcome.stage).toBe('merged')
  expect(new Set(reports.flatMap(({ taskId }) => taskId ?? [])).size).toBe(2)
  expect(claude.calls()[1]!.message).toContain('A prior independent review rejected this repair.')
  expect(origin.run('show', 'main:FIXES.md')).not.toContain('TODO')
})

test('a candidate that lost the race with main is replayed without a model, and reviewed anew', async () => {
  const { work, jobFor, origin, codex, claude, moveMain } = await fixWorkerAtWork()
  let flights = 0
  const { outcome } = await work(jobFor('the kettle is cold', { target: 'project' }), {
    built: () => flights++ || moveMain(),
  })
  expect(outcome.stage).toBe('merged')
  expect(origin.run('log', '-2', '--format=%s', 'main')).toMatch(/^Reapply Codex candidate \w+\nWrite NEWS/)
  expect(codex.methods().filter(method => method === 'turn/start')).toHaveLength(1)
  expect(claude.calls()).toHaveLength(2)
})

test('a new run starts from what a blocked run of the very same problem has left', async () => {
  const { work, jobFor, fleet, machine, root, home } = await fixWorkerAtWork()
  const [first, second] = [jobFor('the kettle is cold'), jobFor('the kettle is cold')]
  const { reports } = await work(first, {
    at({ stage }) {
      if (stage === 'reviewing') writeFileSync(`${first.jobFile}.stop`, '')
    },
  })
  function evidenceAfter(ending: object, job = second) {
    writeFileSync(
      first.jobFile,
      JSON.stringify({ ...first, taskId: reports[0]!.taskId, stage: 'blocked', ...ending }),
    )
    return findNativeRetryEvidence(job, { fleet, machine })
  }

  expect(evidenceAfter({})).toMatchObject({
    runId: first.runId,
    checkpointed: true,
    patch: expect.stringContaining(regressionPathOf(second.runId)),
  })
  expect(evidenceAfter({ stage: 'stopped' })).toBeNull()
  expect(evidenceAfter({}, jobFor('The kettle is cold'))).toBeNull()

  const file = checkpointFileOf(root, first.runId)
  const checkpoint = JSON.parse(readFileSync(file, 'utf8'))
  const lookalike = join(dirname(dirname(checkpoint.worktree)), 'nuvro-one-lap-copy')
  cpSync(dirname(checkpoint.worktree), lookalike, { recursive: true })
  for (const forged of [
    { approved: true },
    { tree: checkpoint.base },
    { worktree: home },
    { worktree: join(lookalike, 'worktree') },
  ]) {
    writeFileSync(file, JSON.stringify({ ...checkpoint, ...forged }))
    expect(evidenceAfter({})).toBeNull()
  }
})
