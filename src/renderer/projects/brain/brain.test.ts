import { expect, test } from 'vitest'
import type { TeamHubRun } from '../../../lib/teamHub/model'
import type { TaskProjectionTask } from '../../../types'
import { brainDimension, nextBrainStep, projectBrainHealth, wikiFactReach } from './brainHealth'
import { proofTrailItems } from './proofTrail'
import { shortHomePath } from './shortHomePath'

test.each([
  [1.9, 78, 'Wiki reaches facts'],
  [2, 68, 'Wiki reaches facts'],
  [7, 58, 'Refresh wiki'],
  [8, 44, 'Refresh wiki'],
])('tasks that last moved %d days ago', (days, freshness, label) => {
  const projection = {
    schema: '',
    generated_at: new Date(0).toISOString(),
    goals: { items: ['Eat well'] },
    tasks: [],
  }
  const facts = { hasSetup: true, isWikiReadable: true, projection, memberCount: 0 }
  const health = projectBrainHealth(facts, days * 86_400_000)
  expect(brainDimension(health, 'freshness').score).toBe(freshness)
  expect(wikiFactReach(health, facts)).toMatchObject({
    label,
    title: expect.stringContaining('\nwiki index readable / 1 goal / task projection readable\n'),
  })
})

test('a bare folder scores nothing, and is told where to begin', () => {
  const health = projectBrainHealth(
    { hasSetup: false, isWikiReadable: false, projection: null, memberCount: 0 },
    0,
  )
  expect([health.score, nextBrainStep(health)]).toEqual([0, 'Add Nuvro to this project.'])
})

test('reviewed tasks fill the places that runs leave in the trail', () => {
  const runs = [
    { state: 'queued', validation: {} },
    { title: 'Dig', state: 'running', validation: { state: 'failed', reward: 0 } },
  ] as TeamHubRun[]
  const tasks = [1, 2, 3, 4, 5].map(reward => ({ title: 'Sow', review: { reward } }) as TaskProjectionTask)
  expect(proofTrailItems(runs, tasks)).toMatchObject([
    { label: 'Nuvro run', detail: 'Proof is still forming.', state: 'running', score: null },
    { state: 'needs', score: 0 },
    { state: 'passed', score: 1 },
    { score: 2 },
  ])
})

test('only the home folder itself becomes a tilde', () => {
  expect(['/Users/ann/a', '/Users/anna/a'].map(path => shortHomePath(path, '/Users/ann'))).toEqual([
    '~/a',
    '/Users/anna/a',
  ])
})
