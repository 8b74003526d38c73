import { expect, onTestFinished, test, vi } from 'vitest'
import { campaignRecord, missionRecord } from '../../../../../test/fakes/nuvro/campaignRecord.js'
import { createLabPublisher } from './labPublisher'
import { labText, labView } from './labView'

test.each([
  ['It cost $ 1,200.50 in all', 'It cost in all'],
  [`Use KEY="sk-${'a1'.repeat(8)}" and id:${'f'.repeat(40)}, now`, 'Use and now'],
  ['See (/Users/ann/garden/notes.md), C:\\beds\\a.ts and ../ too', 'See (notes.md), a.ts and too'],
  ['word '.repeat(20), `${'word '.repeat(8).trim()}…`],
])('the town reads %j as %j', (text, expected) => {
  expect(labText(text, 41)).toBe(expected)
})

test('the picture tells who works on what, and nothing of lessons', () => {
  const missions = [{ outcome: 'reverted' }, { id: 'm2', status: 'claimed' }, { id: 'm3', status: 'running' }]
  const step = { who: 'builder', at: '10:00', kind: 'note' } as const
  const picture = labView({
    campaign: campaignRecord({ state: 'running', missions: missions.map(missionRecord) }),
    missions: [{ id: 'm3', objective: 'Read /home/ann/beds.md' }],
    team: ['builder', 'validator'].map(slug => ({ slug, role: 'Helps', about: 'Private' })),
    activity: [
      ...['Notes in a.md', 'Notes in LESSONS.md', 'Notes in a.md'].map(text => ({ ...step, text })),
      { who: 'judge', kind: 'test', text: 'Tests failed', pass: 1, total: 3 },
    ],
    worldLab: { slug: 'acme', public: true },
  })
  expect(picture).toEqual({
    ...{
      name: 'Why do the beans wilt?',
      goal: 'Why do the beans wilt?',
      state: 'working',
      station: 'experiment',
    },
    team: [
      { name: 'Builder', role: 'Helps', state: 'working' },
      { name: 'Validator', role: 'Helps', state: 'waiting' },
    ],
    missions: [
      { title: 'Builder mission', state: 'failed' },
      { title: 'Read beds.md', state: 'running' },
    ],
    ...{ score: { passed: 1, total: 3 }, checks: [], notes: ['Notes in a.md'], public: true },
  })
})

test('a picture goes out every 30 seconds at most, the latest one, while it is wanted and somebody is signed in', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const request = vi.fn((_url: string, _init: RequestInit) => Promise.reject(new Error('down')))
  let token = 't1'
  const publishLab = createLabPublisher({
    getToken: async () => token,
    backendUrl: 'http://127.0.0.1/',
    request,
  })
  let isWanted = true
  const publish = (slug: string, view: object) => publishLab(slug, view, async () => isWanted)
  expect([publish('Not a slug', {}), publish('acme', { n: 1 })]).toEqual([false, true])
  await vi.advanceTimersByTimeAsync(10_000)
  expect([publish('acme', { n: 2 }), publish('acme', { n: 3 })]).toEqual([false, false])
  await vi.advanceTimersByTimeAsync(19_999)
  expect(request).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(1)
  expect(request.mock.lastCall).toMatchObject([
    'http://127.0.0.1/api/world/lab',
    { body: '{"slug":"acme","view":{"n":3}}', headers: { Authorization: 'Bearer t1' } },
  ])
  publish('acme', { n: 4 })
  isWanted = false
  await vi.advanceTimersByTimeAsync(60_000)
  isWanted = true
  token = ''
  publish('acme', { n: 5 })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(request).toHaveBeenCalledTimes(2)
})

test('a lab that is no longer for everybody is closed at once, and again until the town knows', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const request = vi.fn(async (_url: string, _init: RequestInit) => new Response())
  const publishLab = createLabPublisher({
    getToken: async () => 't1',
    backendUrl: 'http://127.0.0.1',
    request,
  })
  const publish = (view: { public: boolean }) => publishLab('acme', view, async () => true)
  expect([true, true].map(isPublic => publish({ public: isPublic }))).toEqual([true, false])
  await vi.advanceTimersByTimeAsync(0)
  request.mockRejectedValueOnce(new Error('offline')).mockResolvedValueOnce(new Response('', { status: 503 }))
  expect(publish({ public: false })).toBe(true)
  for (const [waitMs, calls] of [
    [0, 2],
    [30_000, 3],
    [30_000, 4],
    [60_000, 4],
  ] as const) {
    await vi.advanceTimersByTimeAsync(waitMs)
    expect(request).toHaveBeenCalledTimes(calls)
  }
  expect(request.mock.lastCall![1].body).toBe('{"slug":"acme","view":{"public":false}}')
})
