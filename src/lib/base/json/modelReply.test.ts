import { expect, test } from 'vitest'
import { extractExperienceJson } from './modelReply'

test.each([
  ['JSON alone', '{"a":1}', { a: 1 }],
  ['a fence with prose around it', 'Here:\n```JSON\n{"a":1}\n```\nUse {x}.', { a: 1 }],
  ['prose around it', 'Sure: {"a":{"b":1}} as you wish', { a: { b: 1 } }],
  ['two objects', '{"a":1} and {"b":2}', null],
  ['nothing worth having', 'null', null],
])('a reply with %s', (_, reply, found) => {
  expect(extractExperienceJson(reply)).toEqual(found)
})
