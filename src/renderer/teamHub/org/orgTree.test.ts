import { expect, test } from 'vitest'
import type { ProjectPod } from '../../../types'
import { buildPodTree, groupMembersByReports, memberEngineLabel, sortOrgMembers } from './orgTree'

const pod = (slug: string, parent: string | null, ...members: string[]) =>
  ({ slug, name: slug, parent, members }) as ProjectPod
const team = ['a', 'b', 'c'].map(slug => ({ slug, name: slug.toUpperCase(), present: slug === 'a' }))

test('pods in a circle, or under a parent that is none, all show', () => {
  const { roots, warnings } = buildPodTree([pod('x', 'y'), pod('y', 'x'), pod('z', 'z')], [], [])
  expect(roots).toMatchObject([
    { pod: { slug: 'y' }, children: [{ pod: { slug: 'x' }, depth: 1 }] },
    { pod: { slug: 'z' } },
  ])
  expect(warnings).toMatchObject([
    { code: 'parent_missing', pod: 'z' },
    { code: 'parent_cycle', pod: 'y' },
  ])
})

test('a member of two nested pods counts once, and a slug that is nobody not at all', () =>
  expect(buildPodTree([pod('x', null, 'a', 'ghost'), pod('y', 'x', 'a', 'b')], [], team)).toMatchObject({
    roots: [{ distinctMemberCount: 2, activeCount: 1, missingMembers: ['ghost'] }],
    unassignedMembers: [{ slug: 'c' }],
  }))

test('nobody reports to two leads', () => {
  const groups = groupMembersByReports(team, [
    { from: 'c', to: 'b' },
    { from: 'a', to: 'b' },
    { from: 'a', to: 'a' },
  ])
  expect(groups).toMatchObject([
    { label: "A's reports", members: [{ slug: 'b' }] },
    { label: 'Rest of the team', members: [{ slug: 'a' }, { slug: 'c' }] },
  ])
})

test('who needs the person comes first, and the home member first among equals', () => {
  const members = [
    ...team,
    { slug: 'nuvro', name: 'Nuvro' },
    { slug: 'z', name: 'Z', loopStatus: { state: 'blocked' } },
  ]
  expect(sortOrgMembers(members).map(({ slug }) => slug)).toEqual(['z', 'a', 'nuvro', 'b', 'c'])
})

test('an engine is named with its model as the catalog has it', () => {
  const choice = { label: 'Codex', engineId: 'codex', model: 'm1' }
  expect(memberEngineLabel(choice, {}, { codex: [{ id: 'm1', label: 'One' }] })).toBe('Codex · One')
  expect(memberEngineLabel(undefined, { engine: ' claude ' }, {})).toBe('claude')
})
