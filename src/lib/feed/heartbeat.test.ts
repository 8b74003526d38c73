import { EventEmitter } from 'node:events'
import { expect, onTestFinished, test, vi } from 'vitest'
import { feedAtWork } from '../../../test/support/feedAtWork'
import type { Project } from '../../types'
import { createHeartbeat } from './heartbeat'
import { localSource } from './source'

test('three rounds that nobody looks at are the last, until somebody does', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const ping = vi.fn(async () => {})
  const heartbeat = createHeartbeat(ping)
  const source = localSource('/garden')
  const anHour = () => vi.advanceTimersByTimeAsync(3_600_000)
  heartbeat.start(new EventEmitter())
  heartbeat.countMembers(source, () => 2)
  await anHour()
  // The open feed reads its members after each round.
  heartbeat.countMembers(source, () => 2)
  await anHour()
  expect([ping.mock.calls.length, vi.getTimerCount()]).toEqual([3, 0])
  heartbeat.noteLook(source)
  await anHour()
  expect(ping).toHaveBeenCalledTimes(6)
})

test('a feed that stayed open is looked at again once its window has the focus', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const { tarquen, source, feed, page } = await feedAtWork()
  feed.startHeartbeat(new EventEmitter())
  await tarquen.feedWatch({ source })
  await tarquen.feedMembers({ source })
  await vi.advanceTimersByTimeAsync(3_600_000)
  await expect.poll(() => vi.getTimerCount(), { timeout: 10_000 }).toBe(0)
  feed.windowFocused(page.id)
  expect(vi.getTimerCount()).toBe(1)
  feed.stopHeartbeat()
})

test('the heartbeat asks while a member is on, the machine is awake and the feed wasn’t just cleared', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const { tarquen, source, feed, commands, telemetry } = await feedAtWork()
  const power = new EventEmitter()
  const beats = () => commands().filter(line => line === 'ping --reason heartbeat --json').length
  const tenMinutes = () => vi.advanceTimersByTime(600_000)
  feed.startHeartbeat(power)
  expect(vi.getTimerCount()).toBe(0)

  await tarquen.feedMembers({ source })
  power.emit('suspend')
  tenMinutes()
  power.emit('resume')
  await tarquen.feedClear({ source, confirmed: true })
  tenMinutes()
  await tarquen.feedSay({ source, text: 'I am back' })
  expect(beats()).toBe(0)
  tenMinutes()
  await expect
    .poll(() => telemetry('feed_round_started'), { timeout: 10_000 })
    .toMatchObject([{ automatic: true }])
  expect(beats()).toBe(1)

  await tarquen.feedSetMember({ source, name: 'ava', on: false })
  expect(vi.getTimerCount()).toBe(0)
  await tarquen.feedSetMember({ source, name: 'ava', on: true })
  expect(vi.getTimerCount()).toBe(1)
  // The project leaves the list.
  for (const { end } of feed.workIn({ path: source.projectPath } as Project)) await end?.()
  expect(vi.getTimerCount()).toBe(0)
  await tarquen.feedMembers({ source })
  expect(vi.getTimerCount()).toBe(1)
  feed.stopHeartbeat()
  expect(vi.getTimerCount()).toBe(0)
})
