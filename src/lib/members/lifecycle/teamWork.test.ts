import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { writeTree } from '../../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import type { Project } from '../../../types'
import { createRunningWork } from '../../application/requests/runningWork'
import { createRuns } from '../../application/requests/runs'
import { createTeamWork } from './teamWork'

test('a quit hears who is at work, and a project also who would begin there again', async () => {
  const home = temporaryFolder()
  const lease = JSON.stringify({ pid: process.pid, expires_at_ms: Date.now() + 60_000 })
  const members = { ada: { on: true }, basil: { on: false }, cleo: { on: true } }
  writeTree(home, {
    'site/nuvro/team/ada/MEMBER.md': '# Ada\n',
    'site/nuvro/team/basil/MEMBER.md': '---\nname: Basil the Great\n---\n# Basil\n',
    'site/.nuvro/state/member-loops.json': JSON.stringify({ schema: 'nuvro.member_loops.v1', members }),
    // A batch has put this one to work.
    'site/.nuvro/state/member-loops/eve.lock.json': lease,
    // The tool would read this one as an option.
    'site/.nuvro/state/member-loops/--all.lock.json': lease,
  })
  const [site, shop] = ['site', 'shop'].map(name => join(home, name)) as [string, string]
  const runs = createRuns(createRunningWork())
  runs.memberRuns.take({ kind: 'loop', root: site, slug: 'basil' })
  runs.memberRuns.take({ kind: 'handoff', root: shop, slug: 'dora' })
  const stopWork = vi.fn(async () => {})
  const teamWork = createTeamWork({ runs, stopWork })
  const names = async (path?: string) =>
    (await teamWork(path ? ({ path } as Project) : undefined)).map(({ what }) => what)

  expect(await names()).toEqual(['Basil the Great’s work', 'dora’s work'])
  expect(await names(site)).toEqual(['Basil the Great’s work', 'Ada’s work', 'cleo’s work', 'eve’s work'])
  for (const { end } of await teamWork({ path: site } as Project)) await end?.()
  expect(stopWork.mock.calls).toEqual([
    [site, 'basil'],
    [site, 'ada'],
    [site, 'cleo'],
    [site, 'eve'],
  ])
})
