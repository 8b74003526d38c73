import { expect, onTestFinished, test, vi } from 'vitest'
import { createOrbFeedGlance } from './feedGlance'

test('a slow read is shared, ends only the wait, and serves the next half minute', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const asks = { needs_decision: true }
  const cards = [
    asks,
    { ...asks, body: 'A', kind: 'result' },
    { ...asks, title: 'B' },
    { title: 'C' },
    { title: 'D', state: 'working' },
  ]
  const readCards = vi.fn(
    () =>
      new Promise<{ ok: true; data: unknown }>(done => setTimeout(done, 2000, { ok: true, data: { cards } })),
  )
  const { read } = createOrbFeedGlance({ readCards })
  const project = { projectPath: '/garden' }
  expect(await read({ ...project, kind: 'cloud' })).toEqual({ ok: false, skipped: 'business' })

  const both = Promise.all([read(project), read(project)])
  await vi.advanceTimersByTimeAsync(400)
  expect(await both).toEqual(Array(2).fill({ ok: false, timedOut: true }))
  await vi.advanceTimersByTimeAsync(3000)
  expect(await read(project)).toMatchObject({
    cached: true,
    waitingOnYou: 2,
    working: 1,
    cards: [{ title: 'A', author: 'Team', needsDecision: false }, { needsDecision: true }, { title: 'C' }],
  })
  expect(readCards).toHaveBeenCalledOnce()
  await vi.advanceTimersByTimeAsync(30_000)
  void read(project)
  expect(readCards).toHaveBeenCalledTimes(2)
})

test('failures are kept too, for the last twenty projects', async () => {
  const { read } = createOrbFeedGlance({ readCards: async path => ({ ok: false, noTeam: path === '/0' }) })
  for (let number = 0; number <= 20; number++) await read({ projectPath: `/${number}` })
  expect(await read({ projectPath: '/1' })).toEqual({ ok: false, unavailable: true, cached: true })
  expect(await read({ projectPath: '/0' })).toEqual({
    ok: true,
    noTeam: true,
    goal: null,
    waitingOnYou: 0,
    working: 0,
    cards: [],
  })
})
