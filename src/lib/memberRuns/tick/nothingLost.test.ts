import { expect, test } from 'vitest'
import { raceTicks } from '../../../../test/support/ticks/nothingLost'
import { ADA_BRANCH, ticksAtWork } from '../../../../test/support/ticks/ticksAtWork'

const rounds = Number(process.env.ROUNDS) || 3

test('ticks that race and are killed take turns, lose no work and count every start once', {
  timeout: rounds * 120_000,
}, async () => {
  const garden = await ticksAtWork()
  const { project, state } = garden
  const head = project.run('rev-parse', 'HEAD')
  const { killed, ended, started, written, intruders } = await raceTicks(garden, rounds)

  expect(intruders).toEqual([])
  const usual = ['agent_completed_tick', 'member_already_running', 'accounting_locked']
  expect(ended.filter(({ reason }) => !usual.includes(reason))).toEqual([])
  expect([ended.at(-1)?.status, state('lock')]).toEqual(['operated', undefined])
  expect(project.run('diff', '--name-only', 'main', ADA_BRANCH).split('\n')).toEqual(
    expect.arrayContaining(written),
  )

  // Only a tick killed between its reservation and its engine is counted without a start.
  const { runs, estCost, reservations } = state('spend')
  expect(runs).toBeGreaterThanOrEqual(started.length)
  expect(runs).toBeLessThanOrEqual(new Set([...started, ...killed]).size)
  expect([estCost, reservations]).toEqual([runs * 1_000_000, {}])

  expect([project.run('rev-parse', 'HEAD'), project.run('status', '--porcelain')]).toEqual([head, ''])
})
