import { readdirSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { idleJobs } from '../../../../../test/fakes/ambient/neighbours'
import { ambientAtWork, until } from '../../../../../test/support/ambientAtWork'

const jobs = [{ title: 'Draft the note' }]

function deepAtWork(changes: Parameters<typeof ambientAtWork>[0]) {
  const queueDeepJobs = vi.fn(idleJobs.queueDeepJobs)
  const atWork = ambientAtWork({ createJobs: () => ({ ...idleJobs, queueDeepJobs }), ...changes })
  const ticks = (count: number) => until(() => expect(atWork.events('deep_tick')).toHaveLength(count))
  return { ...atWork, queueDeepJobs, ticks }
}

test('a routine tick ranks ideas and drives music, but neither speaks nor queues', async () => {
  const { service, start, room, hear, pass, mac, read, queueDeepJobs, ticks, today } = deepAtWork({
    timings: { deepCadenceMs: 10 },
  })
  const ideas = [{ why: 'No title' }, { title: ' Boat ', why: 'Fun', lines: ['a boat'] }, { title: 'Roof' }]
  const videos = ['aaaaaaaaaaa|Too short|45', 'bbbbbbbbbbb|Long|700', 'ccccccccccc|Knots | Part 1|300']
  room.script({
    videos,
    decision: { speak: 'Hello.', jobs, ideas, music: { action: 'lesson', query: 'knots' } },
  })
  await start({ deep: { engine: 'codex' }, fastEngine: 'nuvro' })
  await hear('teach me knots')
  // The cadence asked for a second tick while the first ran.
  await ticks(2)
  const [lesson, ...again] = mac.calls('open').map(({ args }) => args.at(-1)!)
  expect([lesson, again]).toEqual([expect.stringMatching(/watch\?v=c{11}&ambient=/), []])
  expect([service.status().speechId, queueDeepJobs.mock.calls]).toEqual([0, []])
  await until(() =>
    expect(read('ideas.md')).toMatch(/deep lane at .*### 1\. Boat\n\nFun\n- a boat\n\n### 2\. Roof\n/s),
  )
  expect(readdirSync(today.dir).filter(name => name.startsWith('.night-deep'))).toEqual([])

  pass(1000)
  room.script({ decision: { music: { action: 'play', query: 'piano' } } })
  await hear('enough, play piano')
  await until(() => expect(mac.calls('open')).toHaveLength(2))
  expect(mac.calls('osascript').at(-1)?.args.slice(-2)).toEqual(['close', lesson!.split('&')[1]])
})

test('what brings nothing is thought about less and less, until somebody asks for something', async () => {
  const deepThinkWith = vi.fn(async () => '{}')
  const { start, hear, pass, ticks } = deepAtWork({ deepThinkWith, timings: { deepCadenceMs: 5 } })
  await start()
  await hear('the news at ten')
  await ticks(1)
  await hear('and now the weather')
  await sleep(100)
  expect(deepThinkWith).toHaveBeenCalledOnce()
  pass(10)
  await ticks(2)

  const thoughts = () => deepThinkWith.mock.calls.length
  await hear('Maple, is it green?')
  await until(() => expect(thoughts()).toBeGreaterThan(2))
  // The request's own line may be thought about once more. After that, the shortest rest applies.
  pass(10)
  const before = thoughts()
  await hear('and now the sports')
  await until(() => expect(thoughts()).toBeGreaterThan(before))
})

test('what only the judge takes for a question is answered, and ends no rest', async () => {
  const deepThinkWith = vi.fn(async () => '{}')
  const { start, hear, said, pass, ticks } = deepAtWork({
    deepThinkWith,
    judge: { judge: async () => ({ to_me: 0.9, kind: { choice: 'question' } }) },
    answerWith: async () => 'Nobody.',
    timings: { deepCadenceMs: 3_600_000 },
  })
  await start()
  await hear('Who will win tonight?')
  await ticks(1)
  pass(16_000)
  await hear('And who will lose tomorrow?')
  await until(() => expect(said()).toHaveLength(2))
  expect(deepThinkWith).toHaveBeenCalledOnce()
})

test('work that waits for the running thought outlasts what only the judge takes for a question', async () => {
  let finishFirst = (_: string) => {}
  const deepThinkWith = vi.fn(async () => JSON.stringify({ jobs }))
  deepThinkWith.mockReturnValueOnce(new Promise(finish => (finishFirst = finish)))
  const { start, hear, said, pass, queueDeepJobs } = deepAtWork({
    deepThinkWith,
    judge: { judge: async () => ({ to_me: 0.9, kind: { choice: 'question' } }) },
    answerWith: async () => 'On it.',
    timings: { deepCadenceMs: 3_600_000 },
  })
  await start()
  const lines = ['Maple, what now?', 'Maple, draft the note.', 'Who will win tonight?']
  for (const [index, line] of lines.entries()) {
    await hear(line)
    await until(() => expect(said()).toHaveLength(index + 1))
    pass(16_000)
  }
  finishFirst('{}')
  await until(() => expect(queueDeepJobs).toHaveBeenCalledOnce())
})

test('after "One sec." the deep lane answers or says that it could not, and only work asked for is queued', async () => {
  const deepThinkWith = vi.fn(async () => JSON.stringify({ speak: 'The build is green.', jobs }))
  const { start, hear, said, pass, queueDeepJobs, ticks } = deepAtWork({
    answerWith: async () => 'NEEDS_CONTEXT',
    deepThinkWith,
  })
  await start()
  await hear('Maple, is it green?')
  await ticks(1)
  expect(queueDeepJobs).not.toHaveBeenCalled()
  pass(15_000)
  await hear('Maple, draft the note.')
  await ticks(2)
  expect(queueDeepJobs).toHaveBeenCalledWith(
    jobs,
    expect.objectContaining({ line: 'Maple, draft the note.' }),
  )
  deepThinkWith.mockRejectedValue(new Error('Overloaded'))
  pass(15_000)
  await hear('Maple, and now?')
  const sorry = ['One sec.', "I couldn't check that right now."]
  await until(() => expect(said()).toEqual(['One sec.', 'The build is green.', ...sorry, ...sorry]))
})

test('a waiting request is not lost to the cadence, and a tick of a session that has ended does nothing', async () => {
  const replies: ((reply: string) => void)[] = []
  const prompts: string[] = []
  const { service, start, hear, queueDeepJobs, read } = deepAtWork({
    answerWith: async () => 'On it.',
    deepThinkWith: prompt => new Promise(reply => prompts.push(prompt) && replies.push(reply)),
    timings: { deepCadenceMs: 1 },
  })
  await start()
  await hear('thinking aloud')
  await until(() => expect(replies).toHaveLength(1))
  await hear('Maple, draft the note.')
  await hear('more talk')
  replies[0]!('nothing')
  await until(() => expect(prompts[1]).toContain('Trigger: wake'))

  await service.stop({ fast: true })
  await start()
  replies[1]!(JSON.stringify({ jobs, ideas: [{ title: 'Late' }] }))
  await service.stop({ fast: true })
  expect([queueDeepJobs.mock.calls, JSON.parse(read('state.json')).ideas]).toEqual([[], []])
})

test('the night only captures, and silence pauses its own playlist', async () => {
  const { service, start, hear, mac } = ambientAtWork({ timings: { quietAfterMs: 1 } })
  await start({ preset: 'night', sleepPlaylist: 'rain' })
  await hear('Maple, what time is it?')
  await until(() => {
    const marker = mac.calls('open')[0]!.args.at(-1)!.split('&')[1]
    expect(mac.calls('osascript').at(-1)?.args.slice(-2)).toEqual(['pause', marker])
  })
  expect(service.status()).toMatchObject({ quiet: expect.any(String), speechId: 0, deep: { engine: 'off' } })
})

test('a stop during the search opens no tab', async () => {
  const { service, start, room, mac, events } = ambientAtWork()
  room.script({ videos: 'hangs' })
  await start({ preset: 'night', sleepPlaylist: 'rain' })
  await until(() => expect(room.calls('yt-dlp')).toHaveLength(1))
  await service.stop()
  await until(() => expect(() => process.kill(room.calls('yt-dlp')[0]!.pid, 0)).toThrow())
  expect([mac.calls(), events('sleep_playlist_error')]).toEqual([[], []])
})
