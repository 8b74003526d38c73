/** Renames, archives, restores and deletes teammates, each together with its chats. */
import type { MainBridge } from '../../../bridge/main'
import { refuse } from '../../lib/base/answers'
import { HOME_PLAYER_SLUG } from '../../lib/members/identity'
import type { MemberChats } from '../../lib/members/lifecycle/memberChats'
import type { MemberLifecycle } from '../../lib/members/lifecycle/memberLifecycle'
import type { MemberLifecycleRoute } from '../../lib/members/lifecycle/memberLifecycleRoute'
import type { MemberWork } from '../../lib/members/lifecycle/memberWork'

export interface LifecycleFeatureNeeds {
  bridge: MainBridge
  route: MemberLifecycleRoute
  lifecycle: MemberLifecycle
  work: Pick<MemberWork, 'isAtWork' | 'ownedTasks'>
  chats: MemberChats
}

export function lifecycleFeature({ bridge, route, lifecycle, work, chats }: LifecycleFeatureNeeds): void {
  bridge.handle('renameProjectMember', (payload, message) =>
    route(message, payload, async root =>
      work.isAtWork(root, payload.slug)
        ? refuse('Sleep this teammate before renaming while work is running')
        : lifecycle.rename(root, payload.slug, payload.name),
    ),
  )

  bridge.handle('previewMemberRemoval', (payload, message) =>
    route(message, payload, async root => {
      const tasks = await work.ownedTasks(root, payload.slug)
      return { ok: true, tasks: tasks.map(({ id, title }) => ({ id, title })) }
    }),
  )

  bridge.handle('archiveProjectMember', (payload, message) =>
    route(message, payload, async root => {
      const archived = await lifecycle.archive(root, payload.slug, payload)
      if (!archived.ok) return archived
      try {
        await chats.archive(root, archived.archiveId, archived.slug)
        return archived
      } catch (error) {
        // Puts back what it can, and reports only the first failure.
        await chats.restore(root, archived.archiveId).catch(() => {})
        await lifecycle.restore(root, archived.archiveId).catch(() => {})
        throw error
      }
    }),
  )

  bridge.handle('listArchivedMembers', (payload, message) =>
    route(message, payload, async root => ({
      ok: true,
      members: await lifecycle.list(root),
      homeHidden: await lifecycle.homeHidden(root),
    })),
  )

  bridge.handle('restoreProjectMember', (payload, message) =>
    route(message, payload, async root => {
      const { archiveId } = payload
      if (archiveId === HOME_PLAYER_SLUG) return lifecycle.restoreHome(root)
      return lifecycle.restore(root, archiveId, () => chats.restore(root, archiveId))
    }),
  )

  bridge.handle('deleteArchivedMember', (payload, message) =>
    route(message, payload, root =>
      lifecycle.remove(root, payload.archiveId, payload.confirmation, () =>
        chats.remove(root, payload.archiveId),
      ),
    ),
  )
}
