import { expect, test } from 'vitest'
import { readableSoFar } from './liveText'

const table = '| a | b |\n|---|---|\n'

test.each([
  ['Water the beds', 'Water the beds'],
  ['Done.\nOPTIONS: ["Go', 'Done.'],
  ['Done.\n\nOPT', 'Done.\n'],
  ['Opt for tea', 'Opt for tea'],
  ['## ', ''],
  ['Beds:\n\n- ', 'Beds:\n'],
  ['See\n| a | b |\n|--', 'See'],
  [`${table}| 1`, `${table}| 1`],
  ['Press <kb', 'Press '],
  ['Done.<!-- For the next', 'Done.'],
  ['Put `<!-- here -->` above', 'Put `<!-- here -->` above'],
  ['Put <your-k', 'Put <your-k'],
  ['It is **very im', 'It is **very im**'],
  ['It is **', 'It is '],
  ['It is **important*', 'It is **important**'],
  ['**Note** and *', '**Note** and '],
  ['Run `npm te', 'Run `npm te`'],
  ['Look at [the plan](https://nuv', 'Look at the plan'],
  ['```ts\nlet a = b[0\n``', '```ts\nlet a = b[0'],
  ['```ts\n```\n\n| not', '```ts\n```\n'],
])('%j shows %j', (text, shown) => {
  expect(readableSoFar(text)).toBe(shown)
})
