import { expect, test } from 'vitest'
import { ambientWorkRequested, classifyAmbientIntent } from './intent'

test.each([
  ['maybe someday we should build a garden planner', 'deferred_idea', false],
  ['build it maybe someday', 'deferred_idea', false],
  ["build it now, don't build it yet", 'deferred_idea', false],
  ['just brainstorming here, not for now', 'deferred_idea', false],
  ["can't build that right now", 'deferred_idea', false],
  ['don’t  deploy it yet', 'deferred_idea', false],
  ['can we just brainstorm', 'deferred_idea', false],
  ['Maple, can you build it, maybe someday', 'deferred_idea', false],
  ['maybe someday build a garden planner, but go build the login page now', 'present_request', true],
  ["build the draft now, don't deploy yet", 'present_request', true],
  ['build it today, that is the long-term vision', 'present_request', true],
  ['save this idea for later, maybe someday', 'present_request', true],
  ['this is not a long-term vision, build it', 'present_request', true],
  ['what do you think, maybe someday', 'present_request', false],
  ['only an idea. Go for it!', 'present_request', false],
  ['hey maple can you draft the investor email', 'present_request', true],
  ["why don't you write that down", 'present_request', true],
  ['play some jazz', 'present_request', false],
  ['yeah so fix the login page', 'uncertain', true],
  [' ,.. ', 'uncertain', false],
])('"%s" is a %s', (line, category, isWork) => {
  expect(classifyAmbientIntent({ line })).toMatchObject({
    category,
    captureOnly: category === 'deferred_idea',
  })
  expect(ambientWorkRequested(line)).toBe(isWork)
})

test('what was put off in an earlier line vetoes nothing', () => {
  expect(
    classifyAmbientIntent({ line: 'go build it now', previous_lines: [{ text: 'maybe someday' }] }),
  ).toEqual({
    captureOnly: false,
    category: 'present_request',
    reason: 'The latest line makes a request despite earlier speculation.',
  })
})
