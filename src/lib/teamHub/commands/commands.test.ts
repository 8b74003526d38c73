import { expect, test } from 'vitest'
import { classifyTeamHubCommand } from './classifyCommand'
import {
  buildPersonDeskUnknownMemberReply,
  parseGmCommand,
  parseSleepCommand,
  resolvePersonDeskGmRoute,
  shouldNoOpDuplicateOperateWake,
} from './gmRouting'
import { buildTeamHubTaskCapture } from './taskCapture'

const inRoom = { activeMember: 'ava' }

test.each([
  [' ', 'Empty note', 0.2],
  ['/goal ship the beta', 'New goal', 0.92],
  ["goal: 'win'", 'New goal', 0.86],
  ['/goal', 'New goal', 0.74],
  ['this is not working', 'Taste correction', 0.82],
  ['run the smoke  test', 'Task', 0.84],
  ['an idea for summer', 'Inspiration capture', 0.76],
  ['the login doesnt work', 'Bug report', 0.78],
  ['copy the selected text', 'External action', 0.76],
  ['play some music', 'Voice desktop action', 0.82],
  ['reload the page', 'Voice desktop action', 0.82],
  ['reload', 'Steering note', 0.55],
  ['draw me a small poster', 'Image generation', 0.8],
  ['draw it. The poster waits', 'Steering note', 0.55],
  ['please set up a ticket for the login', 'Task', 0.82],
  ['ship it', 'Human decision', 0.78],
  ['is TRQ-4 ready', 'Member chat', 0.72],
  ['nothing notable', 'Steering note', 0.55],
])('"%s" in a room is a %s', (text, label, confidence) => {
  expect(classifyTeamHubCommand(text, inRoom)).toMatchObject({ label, confidence })
})

test('what is selected decides where a command goes', () => {
  const routeOf = (context = {}) => classifyTeamHubCommand('take a screenshot', context).route
  expect([routeOf(), routeOf({ activeFeature: 'login' })]).toEqual(['goal', 'member_room'])
  expect(classifyTeamHubCommand('what happened')).toMatchObject({ kind: 'new_goal', label: 'Idea' })
  expect(classifyTeamHubCommand('set a goal to "win"', { activeGoal: 'Grow' })).toMatchObject({
    kind: 'goal_update',
    summary: 'win',
  })
})

test.each([
  ['create a task to fix the login', 'Fix the login', 'agent'],
  ['make a ticketing plan for the bug', 'Make a ticketing plan for the bug', 'agent'],
  ['/goal  ship\nit', 'Goal: ship it', 'goal'],
])('"%s" is filed as "%s"', (text, title, tag) => {
  expect(buildTeamHubTaskCapture(text, classifyTeamHubCommand(text, inRoom))).toMatchObject({ title, tag })
})

test('a captured task carries the end of the conversation', () => {
  const turns = ['one', 'two', 'three', 'four', 'five'].map(text => ({ role: 'user', text }))
  const intent = classifyTeamHubCommand('go on', inRoom)
  const { note, prompt } = buildTeamHubTaskCapture('go on', intent, [...turns, { role: 'system', text: 'x' }])
  expect(note).toMatch(/Input: go on\nConversation so far:\nPerson: two\n.*five$/s)
  expect(prompt).toMatch(/\n\nConversation so far:.*unclear\.\n\nWork it.*\n\nUser input: go on$/s)
  expect(buildTeamHubTaskCapture('go on', intent).prompt).not.toContain('Conversation')
})

test.each([
  ['GM', undefined, { kind: 'gm-mode' }],
  ['GM ava', undefined, { kind: 'wake', slug: 'ava' }],
  ['gm Alice', undefined, null],
  ['gm ava now', undefined, null],
  ['wake up Bob', 'ava', { kind: 'unknown-member', token: 'bob' }],
  ['wake', undefined, null],
  ['gm', 'Ava', { kind: 'wake', slug: 'ava' }],
])('"%s" at the desk of %s', (text, desk, route) => {
  const found = resolvePersonDeskGmRoute(parseGmCommand(text, [' Ava']), text, desk)
  expect(found).toEqual(route)
  expect(shouldNoOpDuplicateOperateWake(found, 'a', ['a'])).toBe(route?.kind === 'wake')
})

test.each([
  ['Pause everybody!', ['ava', 'ben']],
  ['please put Ava Lee and ben to sleep now', ['ava', 'ben']],
  ['stop ben', ['ben']],
  ['pause ads', undefined],
  ['put Ben on the website', undefined],
])('"%s" ends the work of %j', (text, slugs) => {
  const team = [
    { slug: 'ava', name: 'Ava Lee' },
    { slug: 'ben', name: 'Ben' },
  ]
  expect(parseSleepCommand(text, team)?.members.map(({ slug }) => slug)).toEqual(slugs)
})

test.each([
  [[], 'on this project yet.'],
  [['Ava', 'Ava'], 'Ava is here.'],
  [['Ava', 'Ben', 'Cy'], 'The team here is Ava, Ben, and Cy.'],
])('an unknown name is answered with the team %j', (names, ending) => {
  const team = names.map(name => ({ slug: 'x', name }))
  expect(buildPersonDeskUnknownMemberReply('bob', team)).toContain(ending)
})
