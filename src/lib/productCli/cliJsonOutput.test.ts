import { expect, test } from 'vitest'
import { extractJsonObject } from './cliJsonOutput'

const pretty = JSON.stringify({ name: 'a } brace', list: [{ n: 1 }] }, null, 2)

test.each([
  ['clean JSON', '{"a":1}\n', { a: 1 }],
  ['an object under a banner', `╭── nuvro ──╮\n{ not json\n${pretty}\nbye`, JSON.parse(pretty)],
  ['a list', '[{"a":1}]', null],
  ['an object within a line', 'Result: {"a": 1}', null],
  ['the rest of a document that was cut off', '"x": 1,\n{"inner":1}\n]}', null],
  ['a document that was cut short', pretty.slice(0, -8), null],
  ['nothing', undefined, null],
  ['a long text', `banner\n{"a":"${'\\"x'.repeat(300_000)}"}`, { a: '"x'.repeat(300_000) }],
])('%s', (_, output, found) => {
  expect(extractJsonObject(output)).toEqual(found)
})
