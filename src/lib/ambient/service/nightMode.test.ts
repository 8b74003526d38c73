import { appendFileSync, existsSync, mkdirSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import type { AmbientScript } from '../../../../test/fakes/ambient/fakeAmbient'
import { idleJobs } from '../../../../test/fakes/ambient/neighbours'
import { fakeMac } from '../../../../test/fakes/mac/fakeMac'
import { ambientAtWork, until } from '../../../../test/support/ambientAtWork'
import { isPidAlive } from '../../base/process/processIdentity'

const listenerNumber = (room: ReturnType<typeof ambientAtWork>['room'], number: number) =>
  until(() => {
    expect(room.listeners()).toHaveLength(number)
    return room.listeners().at(-1)!
  })

/** An orphan that has ended keeps its id until the system collects it. */
const allGone = (processes: { pid: number }[]) =>
  until(() => expect(processes.filter(({ pid }) => isPidAlive(pid))).toEqual([]))

test('a session answers aloud once, and its stop leaves a summary and no process', async () => {
  const { service, room, claude, said, rows, read, registered, today } = ambientAtWork()
  expect(await service.start({ mic: '1', wakeWords: 'maple,\n Zoé' })).toMatchObject({ state: 'listening' })
  expect(await service.start({ preset: 'night' })).toMatchObject({ already: true, preset: 'ambient' })
  room.hear('Maple, what time is it?')
  await until(() => expect(read('ideas.md')).toContain('Ranked by the deep lane at'))
  await until(() => expect(said()).toEqual(['It is a quarter past nine.']))
  expect(registered).toMatchObject([{ kind: 'spoken-answer', line: 'Maple, what time is it?' }])

  const stopping = service.stop({ reason: 'user' })
  expect(await service.start()).toEqual({ ok: false, state: 'stopping', error: 'ambient mode is stopping' })
  expect(await stopping).toMatchObject({ state: 'idle', answers: 1, pid: null, ideas: { ok: true } })
  expect(rows('answers.jsonl')).toMatchObject([
    { answer: 'It is a quarter past nine.', needs_context: false },
  ])
  expect(read('ideas.md')).toMatch(/^## Ideas.*- Maple, what time is it\?\n$/s)
  const [listener, ...others] = room.listeners()
  const words = 'maple,mapel,may pole,staple,make all,Zoé'
  expect([listener?.args, others]).toEqual([['--mic', '1', '--dir', today.dir, '--wake-words', words], []])
  await allGone([listener!, ...claude.calls()])
  expect(await service.stop()).not.toHaveProperty('ideas')
})

test.each<[AmbientScript['lacks'], string, number]>([
  [undefined, 'Ambient needs Apple silicon. Open Nuvro on an Apple-silicon Mac without Rosetta.', 0],
  ['uv', 'Ambient cannot find uv.', 1],
  ['python', 'Ambient needs Python 3.12.', 2],
  ['whisper', 'Ambient cannot load mlx-whisper.', 3],
])('a Mac that is not ready is told what to do (%s: %s)', async (lacks, error, probes) => {
  const { service, room, today } = ambientAtWork(lacks ? {} : { machine: fakeMac({ arch: 'x64' }).machine })
  room.script({ lacks })
  expect(await service.start()).toMatchObject({
    ok: false,
    state: 'idle',
    error: expect.stringContaining(error),
  })
  expect([room.calls('uv').length, existsSync(today.dir)]).toEqual([probes, false])
})

test('a stop while it starts wins, and a start that fails late leaves no listener', async () => {
  let pid = 0
  const { service, room } = ambientAtWork({
    createJobs: () => ({
      ...idleJobs,
      start() {
        pid = service.status().pid!
        throw new Error('No room for jobs.')
      },
    }),
  })
  const overtaken = service.start()
  await service.stop()
  expect([await overtaken, room.listeners()]).toMatchObject([{ pid: null, error: null }, []])
  expect(await service.start()).toMatchObject({ ok: false, state: 'idle', error: 'No room for jobs.' })
  expect([pid > 0, isPidAlive(pid)]).toEqual([true, false])
})

test('a listener that dies is started again three times', async () => {
  const { service, start, room, pushed, read } = ambientAtWork()
  await start({ preset: 'night' })
  const { startedAt } = service.status()
  for (const number of [1, 2, 3, 4]) {
    const { pid } = await listenerNumber(room, number)
    await until(() => expect(service.status()).toMatchObject({ state: 'listening', error: null, startedAt }))
    // Every other time only `uv` is killed, and the process that it ran must end too.
    process.kill(number % 2 ? pid : service.status().pid!, 'SIGKILL')
  }
  await until(() => expect(service.status().state).toBe('idle'))
  expect(service.status().error).toBe(
    'Ambient listener keeps stopping. Check your microphone, then start Ambient again.',
  )
  const lost = pushed.find(({ error }) => error === 'Ambient listener stopped. Reconnecting.')
  expect(lost).toMatchObject({ state: 'starting', ambient: { mic: { status: 'recovering' } } })
  await allGone(room.listeners())
  expect(read('ideas.md')).toMatch(/\(listener_exit\).*- Nothing captured this session\.\n$/s)
})

test('a quit kills a listener that does not go, and lists what was heard', async () => {
  const { service, start, room, hear, read, claude } = ambientAtWork({ timings: { quitGraceMs: 20 } })
  expect(service.shutdown()).toBeUndefined()
  room.script({ stubborn: true })
  await start({ fastEngine: 'nuvro' })
  const listener = await listenerNumber(room, 1)
  await hear('A boat with a glass floor')
  await service.shutdown()
  await allGone([listener])
  expect(read('ideas.md')).toMatch(/\(app_quit\).*- A boat with a glass floor\n$/s)
  expect(claude.calls()).toEqual([])
})

test('only new lines are heard, each once and whole, also after the file has shrunk', async () => {
  const { service, start, today, line } = ambientAtWork()
  const texts = () => service.status().ambient!.lastLines.map(({ text }) => text)
  mkdirSync(today.dir)
  writeFileSync(today.live, line('In the morning'))
  await start({ preset: 'night' })
  const split = Buffer.from(line('Café'))
  appendFileSync(today.live, Buffer.concat([Buffer.from(`${line('First')}\n`), split.subarray(0, -2)]))
  await until(() => expect(texts()).toEqual(['First']))
  appendFileSync(today.live, Buffer.concat([split.subarray(-2), Buffer.from('- half a li')]))
  await until(() => expect(texts()).toEqual(['First', 'Café']))
  writeFileSync(today.live, line('Anew'))
  await until(() => expect(texts()).toEqual(['First', 'Café', 'Anew']))
})

test("a day's earlier sessions are kept but not shown, and a broken state is set aside", async () => {
  const { service, start, today, read } = ambientAtWork()
  const job = {
    id: 'night-job-1',
    title: 'Draft',
    sessionAt: 'earlier',
    taskId: 'T1',
    projectPath: '/garden',
  }
  const earlier = { jobs: [job], ideas: [{ title: 'Boat' }], music: { activeUrl: 'old' }, mood: 'calm' }
  mkdirSync(today.dir)
  writeFileSync(today.state, JSON.stringify(earlier))
  await start({ preset: 'night' })
  expect((await service.stop()).ambient).toMatchObject({ jobs: [], ideas: [], jobUpdates: [job] })
  expect(JSON.parse(read('state.json'))).toMatchObject({ ...earlier, music: { activeUrl: '' } })

  writeFileSync(today.state, '{"jobs": [')
  await start({ preset: 'night' })
  const setAside = readdirSync(today.dir).find(name => name.startsWith('state.json.unreadable'))
  expect(read(setAside!)).toBe('{"jobs": [')
})

test('a private session keeps to this Mac, and no word of it is logged or offered', async () => {
  const ideas: string[] = []
  let isClosed = false
  const { service, start, room, hear, said, logged, registered, claude, line } = ambientAtWork({
    judge: { judge: () => expect.unreachable() },
    createMind: () => ({
      addIdea: async text => ideas.push(text),
      answer: async () => 'Plant them in May.',
      close: () => (isClosed = true),
    }),
  })
  await start({ privateMode: true })
  const { dir, livePath } = service.status()
  await hear('A garden on the roof', 'Okay.', 'with beans', 'Maple, when do I plant beans?')
  await until(() => expect(said()).toEqual(['Plant them in May.']))
  expect((await listenerNumber(room, 1)).env).toEqual({ HF_HUB_OFFLINE: '1', TRANSFORMERS_OFFLINE: '1' })
  appendFileSync(livePath!, line('And a bench'))
  expect(await service.stop()).toMatchObject({ mind: { cards: 2 }, judge: { backend: 'off' } })

  expect([ideas, isClosed]).toEqual([['A garden on the roof with beans', 'And a bench'], true])
  expect([dir, statSync(dir!).mode & 0o777]).toEqual([expect.stringContaining('/private/2'), 0o700])
  expect(room.calls('uv').at(-1)?.args).toContain('--offline')
  expect([registered, claude.calls()]).toEqual([[], []])
  expect(logged.filter(({ kind }) => kind === 'mind_card')).toHaveLength(2)
  const texts = logged.flatMap(row => Object.values(row)).filter(value => typeof value === 'string')
  expect(new Set(texts)).toEqual(new Set(['mind_ambient', 'mind_card']))
  const next = service.start()
  expect(service.status().ambient?.fast.said).toBe('')
  await next
})

test('the microphones are the audio devices, behind the default', async () => {
  expect((await ambientAtWork().service.listMics()).mics).toEqual([
    { index: 'default', name: 'System default' },
    { index: '0', name: 'MacBook Pro Microphone' },
    { index: '1', name: 'Desk Microphone' },
  ])
  expect((await ambientAtWork({ env: { PATH: '' } }).service.listMics()).mics).toHaveLength(1)
})
