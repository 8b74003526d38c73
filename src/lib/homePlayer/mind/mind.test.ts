import {
  appendFileSync,
  linkSync,
  mkdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import type { ModelMessage } from '../helper/protocol'
import { createMind } from './mind'

async function mindAtWork(dir = join(temporaryFolder(), 'mind')) {
  const asked: ModelMessage[][] = []
  const replies: (string | Error)[] = []
  const mind = await createMind({
    dir,
    async generate(messages) {
      asked.push(messages)
      const reply = replies.shift() ?? ''
      if (reply instanceof Error) throw reply
      return reply
    },
  })
  return { mind, dir, asked, replies, lastFacts: () => JSON.parse(asked.at(-1)![1]!.content) }
}

const PLAIN = { sentence: 'Share the tools', shape: 'stack', labels: ['Idea', 'Next step'], confidence: 0.2 }

test.each([
  ['a model that fails', new Error('no model'), PLAIN],
  ['no object', 'I think {so', PLAIN],
  [
    'thoughts, prose and braces in a text',
    '<THINK>{"shape":"tree"}</think> Like {this}: ```json\n{"sentence":"A } and \\" here","shape":"loop"}\n```',
    { sentence: 'A } and " here', shape: 'loop' },
  ],
  ['values out of range', '{"shape":"spiral","labels":["One"],"confidence":7}', { ...PLAIN, confidence: 1 }],
  [
    'labels that are double, long or no text',
    JSON.stringify({ labels: ['Plan', 'plan', 'Plan', 7, 'x'.repeat(30), 'a\u0007b c d e f'] }),
    { labels: ['Plan', 'plan', 'x'.repeat(28), 'a b c d e'] },
  ],
])('a card is made of %s', async (_, reply, card) => {
  const { mind, replies } = await mindAtWork()
  replies.push(reply)
  expect(await mind.addIdea(' Share  the tools')).toMatchObject({ ...card, said: ' Share  the tools' })
})

test('the model is shown similar cards and the latest votes, and may link only to what it was shown', async () => {
  const { mind, dir } = await mindAtWork()
  const shed = await mind.addIdea('A shed for shared tools')
  const bread = await mind.addIdea('Bake the bread')
  const library = await mind.addIdea('A library of tools')
  for (const [{ id }, vote] of [
    [shed, 'keep'],
    [bread, 'keep'],
    [shed, 'pass'],
  ] as const)
    await mind.vote(id, vote)

  const again = await mindAtWork(dir)
  again.replies.push(JSON.stringify({ thinking: { links: [bread.id, shed.id, shed.id] } }))
  expect((await again.mind.addIdea('The SHARED tools')).thinking.links).toEqual([shed.id])
  expect(again.lastFacts()).toMatchObject({
    earlier: [{ id: shed.id }, { id: library.id }],
    taste: [
      { vote: 'keep', sentence: 'Bake the bread' },
      { vote: 'pass', sentence: shed.sentence },
    ],
  })
})

test('a chat keeps its history, and nothing of a question that failed', async () => {
  const { mind, replies, asked } = await mindAtWork()
  const { id } = await mind.addIdea('Share the tools')
  const heard: string[] = []
  replies.push('With one shelf.', ' ', 'Next door.')
  await mind.ask(id, 'How?', { onText: piece => heard.push(piece) })
  await expect(mind.ask(id, 'When?')).rejects.toThrow('Olni could not answer. Try again.')
  const last = mind.ask(id, 'Where?')
  await mind.close()

  expect(
    asked
      .at(-1)!
      .slice(1)
      .map(({ content }) => content),
  ).toEqual(['How?', 'With one shelf.', 'Where?'])
  expect([heard, await last]).toEqual([['With one shelf.'], 'Next door.'])
  await expect(mind.addIdea('Too late')).rejects.toThrow('Mind is closed.')
})

test('damaged lines are skipped, pictures are drawn anew, and the files become private', async () => {
  const dir = temporaryFolder()
  const file = join(dir, 'cards.jsonl')
  const rows = [
    { id: 'a', said: 'First', svg: '<script/>', thinking: { links: ['b'] } },
    { id: 'a', said: 'Twice' },
    { id: 'a b', said: 'Bad id' },
    { id: 'b', said: 'Second', thinking: { links: ['a'] } },
  ]
  writeFileSync(file, rows.map(row => JSON.stringify(row)).join('\n'), { mode: 0o644 })
  appendFileSync(file, '\n{"id":"torn","sa')
  await (await mindAtWork(dir)).mind.addIdea('Third')

  const cards = (await mindAtWork(dir)).mind.cards()
  expect(cards.map(({ said, thinking }) => [said, thinking.links])).toEqual([
    ['First', []],
    ['Second', ['a']],
    ['Third', []],
  ])
  expect(cards[0]!.svg).toMatch(/^<svg/)
  expect([dir, file].map(path => statSync(path).mode & 0o777)).toEqual([0o700, 0o600])
})

test.each([
  ['chats/a.jsonl', symlinkSync, 'Mind needs a private regular file.'],
  ['cards.jsonl', linkSync, 'Mind needs a private regular file.'],
  ['chats', symlinkSync, 'Mind needs a private directory.'],
])('%s with a second name is refused', async (name, link, refusal) => {
  const [dir, outside] = [temporaryFolder(), join(temporaryFolder(), 'outside')]
  writeFileSync(outside, 'theirs')
  if (name !== 'chats') mkdirSync(join(dir, 'chats'))
  link(outside, join(dir, name))
  await expect(mindAtWork(dir)).rejects.toThrow(refusal)
  expect(readFileSync(outside, 'utf8')).toBe('theirs')
})
