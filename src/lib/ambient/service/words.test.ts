import { expect, test } from 'vitest'
import { createSentenceStream, safeFallbackReply } from './answering/replies'
import { buildWakeRegex } from './answering/wakeWords'
import type { StartOptions } from './contract'
import { parseAppIntent, parseMediaIntent } from './judge/intents'
import { decideJudgeTier } from './judge/tier'
import { readSettings } from './settings'
import { isFillerLine, isRepetition, isSpokenEcho } from './speechText'
import { testDeepLine } from './trials'

test.each<[StartOptions, object]>([
  [
    { wakeWords: ' , ' },
    { wakeWords: expect.objectContaining({ length: 10 }), delegateCap: 3, quietAfterMs: 300_000 },
  ],
  [
    { maxDelegatedJobs: '25', quietMinutes: 0.5 },
    { delegateCap: 20, quietAfterMs: 60_000 },
  ],
  [
    { maxDelegatedJobs: 2.5, quietMinutes: 10 },
    { delegateCap: 3, quietAfterMs: 600_000 },
  ],
  [
    { maxDelegatedJobs: null, fastEngine: 'codex' },
    { delegateCap: 0, fastEngine: 'claude' },
  ],
  [{ preset: ' Night' }, { fastEngine: 'nuvro', deep: { isEnabled: false } }],
  [
    { privateMode: true, deep: { engine: 'codex' } },
    { fastEngine: 'olni', deep: { isEnabled: false } },
  ],
  [
    { deep: { model: 'gpt-5', effort: 'ultra', cadenceSec: 5 } },
    { deep: { model: 'claude-opus-5-5', effort: 'high', cadenceMs: 15_000 } },
  ],
  [
    { deep: { engine: 'Codex', model: 'o3', effort: 'max', cadenceMs: 30_000, cadenceSec: 90 } },
    { deep: { model: 'o3', effort: 'xhigh', cadenceMs: 30_000 } },
  ],
  [{ deep: { model: 'claude --resume' } }, { deep: { model: 'claude-opus-5-5', cadenceMs: 60_000 } }],
])('the options %j', (options, settings) => expect(readSettings(options)).toMatchObject(settings))

test.each([
  ['maple', 'Staple, what is the weather?', true],
  ['maple', 'The stapler is empty', false],
  ['computer', 'Maple', false],
  ['jack horror', 'JACK    horror', true],
  ['Zoé', 'Thanks, Zoé.', true],
  ['Zo', 'Thanks, Zoé.', false],
  ['c++ (x)', 'hey c++ (x) there', true],
])('the wake word %s in "%s"', (word, heard, wakes) => expect(buildWakeRegex([word]).test(heard)).toBe(wakes))

test.each([
  ['what time is it what time is it', 'repetition'],
  ['so go on, go on, go on', 'repetition'],
  ['Thank you. Bye.', 'filler'],
  ['こんにちは', 'filler'],
  ['the weather today is sunny', 'echo'],
  ['today the weather, sunny', 'echo'],
  ['is the weather good tomorrow', 'speech'],
])('"%s" is %s', (heard, kind) => {
  const spoken = [{ text: 'The weather today is sunny and warm.', at: 0 }]
  const found = {
    repetition: isRepetition(heard),
    filler: isFillerLine(heard),
    echo: isSpokenEcho(heard, spoken, 1),
  }
  expect(Object.entries(found).find(([, holds]) => holds)?.[0] ?? 'speech').toBe(kind)
  expect(isSpokenEcho(heard, spoken, 30_001)).toBe(false)
})

test.each([
  [
    ['It is 3.5 degrees. Take', ' a coat'],
    ['It is 3.5 degrees.', 'Take a coat'],
  ],
  [
    ['Yes. Ma', 'ple is a tree. It is red!'],
    ['Yes.', 'It is red!'],
  ],
  [
    ['It costs 12.', '50 euros.', ' Wait.', '.. Fine'],
    ['It costs 12.50 euros.', 'Wait...', 'Fine'],
  ],
  [['No. Ask Dr. Lee in room No. 5. Bye'], ['No.', 'Ask Dr. Lee in room No. 5.', 'Bye']],
  [[' NEEDS_', 'CONTEXT. Sorry.'], []],
])('of the pieces %j, %j is spoken', (pieces, spoken) => {
  const sentences: string[] = []
  const stream = createSentenceStream(buildWakeRegex(), sentence => sentences.push(sentence))
  pieces.forEach(stream.add)
  stream.finish(pieces.join(''))
  expect(sentences).toEqual(spoken)
})

test('not even the fallback holds a wake word', () => {
  expect(safeFallbackReply(buildWakeRegex(['here', 'listening']))).toBe('Go ahead.')
  expect(safeFallbackReply(buildWakeRegex(['here', 'listening', 'ahead']))).toBe('')
})

test.each([
  [0.7, 'task', {}, 'job'],
  [0.75, 'task', { bar: 0.8 }, 'hold'],
  [0.6, 'question', { combined: true }, 'none'],
  [0.9, 'none', {}, 'none'],
  [Number.NaN, 'task', {}, 'none'],
])('a verdict of %d for %s with %j is %s', (to_me, choice, how, tier) =>
  expect(decideJudgeTier({ to_me, kind: { choice } }, how).tier).toBe(tier),
)

test.each([
  ['play that, no wait, pause it', { action: 'pause' }],
  ['pause... no, play', { action: 'resume' }],
  ['play it again', { action: 'resume' }],
  ['Play some lofi beats for me', { action: 'play', query: 'lofi beats' }],
  ['play something so I can focus', { action: 'play', query: 'something' }],
  ['the display is dim', null],
])('the wish in "%s"', (heard, intent) => expect(parseMediaIntent(heard)).toEqual(intent))

test.each([
  ['go back to the budget sheet tab', { type: 'tab', target: 'budget sheet' }],
  ['open Slack, no, open up system settings please', { type: 'app', target: 'System Settings' }],
  ['open the Safari tab', { type: 'tab', target: 'Safari' }],
  ['close Slack', { type: 'unsupported', target: '' }],
  ['open it', null],
])('the target in "%s"', (heard, intent) => expect(parseAppIntent(heard)).toEqual(intent))

test('a trial of the deep lane tells what would be done', async () => {
  const deepThinkWith = async () => 'Well: {"speak": "Ask Maple.", "music": {"action": "pause"}}'
  await expect(testDeepLine('pause it', { deepThinkWith })).rejects.toThrow('non-repeated wake word')
  expect(await testDeepLine(['Maple, pause it'], { deepThinkWith })).toMatchObject({
    speak: '',
    music: { action: 'pause' },
    jobs: [],
  })
})
