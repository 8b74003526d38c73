import { expect, test } from 'vitest'
import { isLifecycleSlug, memberLoopSlug, normalizeMemberSlug } from './identity'

test.each([
  [`Growth Lead's "Desk"`, 'growth-leads-desk'],
  ['--Ops__Team--', 'ops-team'],
  ['?!', null],
  [`${'a'.repeat(79)} b`, 'a'.repeat(79)],
])('a member named %j gets the slug %j, under which it can run and be archived', (name, slug) => {
  expect(normalizeMemberSlug(name)).toBe(slug)
  if (slug) expect([memberLoopSlug(slug), isLifecycleSlug(slug)]).toEqual([slug, true])
})

test.each([
  [' kim_2 ', 'kim_2'],
  ['-kim', ''],
  ['../kim', ''],
  ['k'.repeat(102), ''],
  [undefined, ''],
])('a run takes the slug %j as "%s"', (value, slug) => {
  expect(memberLoopSlug(value)).toBe(slug)
})
