/** Answers the windows about the decisions that wait for the person. */
import type { MainBridge } from '../../../bridge/main'
import { messageOf } from '../../lib/base/errors'
import { textOf } from '../../lib/base/json/fields'
import { readProjectReviewInboxItems, unreadableReviewInbox } from '../../lib/tasks/review/reviewInbox'

export interface ReviewInboxNeeds {
  bridge: MainBridge
  safeProjectPathAsync: (path: unknown) => Promise<string | null>
}

export function reviewInboxFeature({ bridge, safeProjectPathAsync }: ReviewInboxNeeds): void {
  bridge.handle('listReviewInboxItems', async payload => {
    const root = await safeProjectPathAsync(payload?.projectPath)
    if (!root) return unreadableReviewInbox('invalid project')
    return readProjectReviewInboxItems(root, textOf(payload.status) || 'all').catch(error =>
      unreadableReviewInbox(messageOf(error)),
    )
  })
}
