/** A team at work, for whoever is about to end that: a quit, or a project that leaves the list. */
import { resolve } from 'node:path'
import type { Project } from '../../../types'
import type { RunningThing } from '../../application/requests/runningWork'
import type { Runs } from '../../application/requests/runs'
import { isDirectoryAsync } from '../../base/files/fileProbes'
import { leaseHolders } from '../../memberRuns/lease/leaseHolders'
import { folderOf } from '../../projects/projectPaths'
import { memberLoopSlug, memberTickWatchKey } from '../identity'
import { readProjectMemberLoopsState } from '../loops/loopsState'
import { memberNameIn } from '../memberFiles'
import type { MemberWork } from './memberWork'

export interface TeamWorkNeeds {
  runs: Pick<Runs, 'memberRuns' | 'memberAlwaysOnTimers'>
  stopWork: MemberWork['stopWork']
}

export function createTeamWork({ runs, stopWork }: TeamWorkNeeds) {
  const atWork = () => runs.memberRuns.all().map(({ root, slug }) => ({ root, slug }))

  /** All who work in a project, or would begin again by themselves. */
  async function workingIn(root: string) {
    const { members } = await readProjectMemberLoopsState(root)
    // The switch outlives the application, and so does a Mac's agent.
    const switchedOn = Object.keys(members).filter(slug => members[slug]?.on === true)
    return [
      ...atWork(),
      ...runs.memberAlwaysOnTimers.values(),
      // Only its lease tells of a member whom a batch or such an agent has put to work.
      ...[...switchedOn, ...(await leaseHolders(root))].filter(memberLoopSlug).map(slug => ({ root, slug })),
    ].filter(member => resolve(member.root) === root)
  }

  return async function teamWork(project?: Project): Promise<RunningThing[]> {
    const root = project && folderOf(project)
    const members = root ? await workingIn(root) : project ? [] : atWork()
    const each = new Map(members.map(member => [memberTickWatchKey(member.root, member.slug), member]))
    return Promise.all(
      [...each.values()].map(async ({ root, slug }) => ({
        what: `${await memberNameIn(root, slug)}’s work`,
        end: () =>
          stopWork(root, slug).catch(async error => {
            // Its timer is off by then. There is no switch to turn where the folder itself has gone.
            if (await isDirectoryAsync(root)) throw error
          }),
      })),
    )
  }
}
