import { readdirSync, rmSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { gitProject } from '../../../../test/support/gitProject'
import { pruneReceipts } from './pruneReceipts'

const stamped = (name: string, day: number) => `${name}-2025-01-0${day}T10-11-12-345Z.json`
const [TRACKED, OLD] = [stamped('blüte', 1), stamped('blüte', 2)]
const AGES_IN_DAYS = {
  [TRACKED]: 9,
  [OLD]: 8,
  [stamped('blüte', 3)]: 7,
  [stamped('tick', 1)]: 2,
  [stamped('tick', 2)]: 1,
  'notes.json': 9,
  'tick.err.log': 9,
}

test.each([
  ['what is old, untracked and not the newest of its kind goes', true, () => {}, [OLD]],
  ['a preview deletes nothing', false, () => {}, []],
  [
    'without a repository nothing is tracked',
    true,
    root => rmSync(join(root, '.git'), { recursive: true }),
    [TRACKED, OLD],
  ],
  ['when git fails in a repository everything stays', true, root => rmSync(join(root, '.git/HEAD')), []],
] as [string, boolean, (root: string) => void, string[]][])('%s', async (_, apply, change, gone) => {
  const { root, git, project } = gitProject({ [`nuvro/runs/${TRACKED}`]: '{}' })
  for (const [name, days] of Object.entries(AGES_IN_DAYS)) {
    project.write({ [`nuvro/runs/${name}`]: '{}' })
    const time = new Date(Date.now() - days * 86_400_000)
    utimesSync(join(root, 'nuvro/runs', name), time, time)
  }
  change(root)
  const { deleted } = await pruneReceipts({ repoRoot: root, git, apply, keepPerKind: 1 })
  const left = readdirSync(join(root, 'nuvro/runs'))
  expect(Object.keys(AGES_IN_DAYS).filter(name => !left.includes(name))).toEqual(gone)
  expect(deleted).toBe(gone.length)
})
