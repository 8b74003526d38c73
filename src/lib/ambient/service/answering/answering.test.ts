import { appendFileSync } from 'node:fs'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ambientAtWork, until } from '../../../../../test/support/ambientAtWork'
import type { Ask } from '../contract'
import { createAmbientWarmClaude } from './warmClaude'

const withoutDeepLane = { deep: { enabled: false } }

test('a question is collected until it ends, and neither an echo nor a hasty wake is answered', async () => {
  const answerWith = vi.fn<Ask>(
    async () => '-5 degrees outside right now. **Take** a [[coat]], says https://www.oslo.example/week?d=1.',
  )
  const { service, start, hear, said, mac, pass, line } = ambientAtWork({
    answerWith,
    captureScreen: async () => ({ app: 'Safari', tab_title: 'Oslo', url: 'https://oslo.example' }),
  })
  await start(withoutDeepLane)
  await hear('We fly tomorrow', 'Maple.')
  await hear('no no no no', 'how cold is it there?')
  await until(() => expect(said()).toHaveLength(2))
  expect(mac.calls('say')[0]?.args).toEqual(['-r', '160', '--', '-5 degrees outside right now.'])
  expect(said()[1]).toBe('Take a coat, says oslo.example.')
  const [prompt] = answerWith.mock.calls[0]!
  expect(prompt).toContain('Frontmost app: Safari, tab "Oslo" (https://oslo.example)')
  expect(prompt).toMatch(/context:\n.*tomorrow\n\nWake line.*\n.*Maple\.\n.*there\?$/)

  pass(10_000)
  appendFileSync(service.status().livePath!, line('five degrees outside right now'))
  await hear('Maple, and tomorrow?')
  pass(5000)
  await hear('Maple, maybe someday a boat.')
  expect([service.status().linesHeard, answerWith.mock.calls.length]).toEqual([6, 1])

  pass(15_000)
  await hear('Maple, it never ends')
  pass(4500)
  await until(() => expect(answerWith).toHaveBeenCalledTimes(2))
})

test('a reply that must not be spoken is replaced', async () => {
  const replies = [
    ['Maple is a kind of tree.', "I'm here."],
    ['It is a tree. A maple.', 'It is a tree.'],
    ['NEEDS_CONTEXT', "I can't check that right now."],
    [' ', "I'm here."],
    [new Error('Overloaded'), "I'm having trouble answering right now."],
  ] as const
  const answerWith = vi.fn<Ask>()
  const { service, start, hear, said, pass } = ambientAtWork({ answerWith })
  await start(withoutDeepLane)
  for (const [index, [reply, spoken]] of replies.entries()) {
    answerWith.mockImplementation(async () => (reply instanceof Error ? Promise.reject(reply) : reply))
    pass(15_000)
    await hear('Maple, what is that?')
    await until(() => expect(said().slice(index)).toEqual([spoken]))
    await until(() => expect(service.status().ambient?.fast.said).toBe(spoken))
  }
})

test('talking over an answer ends it, and the next words need no wake word', async () => {
  const first = { stream(_: string) {}, end(_: string) {} }
  const answerWith = vi.fn<Ask>(async () => 'Done.')
  answerWith.mockImplementationOnce((_, stream) => new Promise(end => Object.assign(first, { stream, end })))
  const { service, start, hear, said, mac, read, pass } = ambientAtWork({ answerWith })
  mac.answer('say', { when: 'Long ago', hangs: true })
  await start(withoutDeepLane)
  await hear('Maple, tell me a story.')
  first.stream('Long ago. There was a king. ')
  await until(() => expect(said()).toEqual(['Long ago.']))

  pass(2000)
  const { speechId, startedAt } = service.status()
  expect(service.interruption({ speechId: speechId! - 1 }).speaking).toBe(true)
  expect(service.interruption({ speechId }).speaking).toBe(false)
  const [began, interruptedAt] = [Date.parse(startedAt!), Date.parse(startedAt!) + 1750]
  const gate = { intervals: [{ start: began, end: interruptedAt }], interruptedAt }
  await until(() => expect(JSON.parse(read('speech-gate.json'))).toEqual(gate))
  first.stream('He slept. ')
  first.end('')

  await hear('turn it down please.')
  await until(() => expect(said()).toEqual(['Long ago.', 'Done.']))
  expect(service.status().answers).toBe(1)
})

test('a voice that cannot start does not deafen the listener', async () => {
  const { start, hear, read, events } = ambientAtWork({
    answerWith: async () => 'Noon.',
    machine: { platform: 'darwin', arch: 'arm64', program: () => '/nowhere/say', chip: async () => '' },
  })
  await start(withoutDeepLane)
  await hear('Maple, what time is it?')
  await until(() => {
    const [{ start, end }] = JSON.parse(read('speech-gate.json')).intervals
    expect([end - start, events('speak_error').length]).toEqual([0, 1])
  })
})

test('a voice that hangs does not silence what comes after it', async () => {
  const { start, hear, said, mac } = ambientAtWork({
    answerWith: async () => 'Noon. Lunch is ready.',
    timings: { speechSlackMs: 3000 },
  })
  mac.answer('say', { when: 'Noon', hangs: true })
  await start(withoutDeepLane)
  await hear('Maple, what time is it?')
  await until(() => expect(said()).toEqual(['Noon.', 'Lunch is ready.']))
})

test('cloud answers are counted, and a refusal is told once and ends the answering', async () => {
  const ask = vi.fn(async (_: string, { onCharge }: { onCharge(credits: number): void }) => {
    onCharge(2)
    return 'Noon.'
  })
  const { service, start, hear, said, pass } = ambientAtWork({
    nuvro: { ask, stop() {} },
    localClaudeReady: () => Promise.reject(new Error('Gone')),
  })
  await start(withoutDeepLane)
  for (const _question of [1, 2, 3]) {
    await hear('Maple, what time is it?')
    ask.mockRejectedValue({ statusCode: 401 })
    pass(15_000)
  }
  await until(() => expect(said()).toEqual(['Noon.', 'Sign in to Nuvro for answers.']))
  expect([service.status().creditsSpent, ask.mock.calls.length]).toEqual([2, 2])
})

test('the warm process serves many answers, and is replaced when it dies or hangs', async () => {
  const { room, claude } = ambientAtWork()
  const env = { ...room.env, ...claude.env }
  const resolveBin = async () => env.TARQUEN_CLAUDE_BIN
  const warm = createAmbientWarmClaude({ resolveBin, env })
  onTestFinished(warm.stop)
  const pieces: string[] = []
  const [one, two] = [warm.ask('one', piece => pieces.push(piece)), warm.ask('two')]
  await expect(two).rejects.toThrow('already has a turn in flight')
  expect([await one, pieces]).toEqual(['You said: one', ['You said: one']])
  await expect(warm.ask('is refused')).rejects.toThrow('529 Overloaded')
  await expect(warm.ask('crashes')).rejects.toThrow(/^Ambient Claude exited 1: TypeError/)
  expect(await warm.ask('three')).toBe('You said: three')
  expect(new Set(claude.calls().map(({ pid }) => pid)).size).toBe(2)

  const hasty = createAmbientWarmClaude({ resolveBin, env, timeoutMs: 1 })
  await expect(hasty.ask('sleeps')).rejects.toThrow('Ambient Claude timed out after 1ms')
  const overtaken = hasty.start()
  hasty.stop()
  await expect(overtaken).rejects.toThrow('Ambient Claude start cancelled')
})
