import { expect, test } from 'vitest'
import { parseLastJsonLine } from './trailingJson'

test.each([
  ['{"a":1}\nworking\n{"a":2}\nbye', { a: 2 }],
  ['{\n  "a": [\n    1\n  ]\n}\n', { a: [1] }],
  ['only words', null],
])('the output %j has the last value %j', (output, value) => {
  expect(parseLastJsonLine(output)).toEqual(value)
})
