/** The team, put together: who is on it, who joins it and who leaves it. */

import { createHiring, type HiringNeeds } from '../../lib/members/hiring/hiring'
import { createTeamSuggestions } from '../../lib/members/hiring/teamSuggestions'
import { createMemberChats } from '../../lib/members/lifecycle/memberChats'
import { createMemberLifecycle } from '../../lib/members/lifecycle/memberLifecycle'
import { createMemberLifecycleRoute } from '../../lib/members/lifecycle/memberLifecycleRoute'
import { createMemberWork } from '../../lib/members/lifecycle/memberWork'
import type { MembersNeighbours } from '../../lib/members/neighbours'
import type { FolderTrust } from '../../lib/security/folderTrust/folderTrust'
import type { RunNuvroTaskCommand } from '../../lib/tasks/taskCommand'
import type { ThreadStore } from '../../lib/threads/threadStore'
import { type HiringFeatureNeeds, hiringFeature } from './hiring'
import { lifecycleFeature } from './lifecycle'
import { type RosterFeatureNeeds, rosterFeature } from './roster'

export interface MembersNeeds extends RosterFeatureNeeds, HiringNeeds {
  projects: RosterFeatureNeeds['projects'] & HiringFeatureNeeds['projects']
  threads: ThreadStore
  folderTrust: Pick<FolderTrust, 'noteHired' | 'trustForTeam'>
  runNuvroTaskCommand: RunNuvroTaskCommand
  neighbours: MembersNeighbours
}

export function membersFeature(needs: MembersNeeds) {
  const { bridge, isTrustedSender, projects, threads, setup, roster } = needs
  const { changeMarkdown, queueFileOperation, loadMemberAppCatalog, runNuvroTaskCommand, neighbours, now } =
    needs
  const { readProjectsAsync, memberProjectRootAsync } = projects

  rosterFeature({ bridge, isTrustedSender, projects, threads, setup, roster })
  hiringFeature({
    bridge,
    projects,
    hiring: createHiring({ changeMarkdown, queueFileOperation, loadMemberAppCatalog, now }),
    teamSuggestions: createTeamSuggestions({
      readProjectsAsync,
      projectThreadsDir: threads.projectThreadsDir,
      now,
    }),
    folderTrust: needs.folderTrust,
  })

  const work = createMemberWork({ runNuvroTaskCommand, neighbours, now })
  const { ownedTasks, stopWork, settleTasks } = work
  const lifecycle = createMemberLifecycle({ ownedTasks, stopWork, settleTasks, changeMarkdown, now })
  const route = createMemberLifecycleRoute({ isTrustedSender, memberProjectRootAsync })
  lifecycleFeature({
    bridge,
    route,
    lifecycle,
    work,
    chats: createMemberChats({ readProjectsAsync, threads, now }),
  })
  return { memberLifecycle: lifecycle, memberLifecycleRoute: route, stopWork }
}
