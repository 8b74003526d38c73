import type { MainBridge } from '../../../bridge/main'
import type { createMemberLifecycleRoute } from '../../lib/members/memberLifecycleRoute'
import type { ProjectsNeighbours } from '../../lib/projects/neighbours'
import type { Result } from '../../types'

export interface RenameMemberNeeds {
  bridge: MainBridge
  memberLifecycleRoute: ReturnType<typeof createMemberLifecycleRoute>
  neighbours: Pick<ProjectsNeighbours, 'members'>
}

export function renameMemberFeature({ bridge, memberLifecycleRoute, neighbours }: RenameMemberNeeds): void {
  bridge.handle('renameProjectMember', (payload, message) =>
    memberLifecycleRoute<Result<{ slug?: string; name?: string }>>(message, payload, folder => {
      const { members } = neighbours
      const { slug, name } = payload
      if (members.activeMemberLoopFor(folder, slug) || members.activeMemberOperateFor(folder, slug)) {
        return { ok: false, error: 'Sleep this teammate before renaming while work is running' }
      }
      return members.rename(folder, slug, name)
    }),
  )
}
