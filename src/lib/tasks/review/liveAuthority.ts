import type { ReviewInboxSource } from '../../../types'
import { messageOf } from '../../base/errors'
import {
  buildReviewInboxCurrentAuthority,
  buildReviewInboxCurrentHumanAsk,
  buildReviewInboxMissionChecklist,
} from './authority/authorityLines'
import type { ReviewInboxNeighbours } from './neighbours'

/** The listing with what the status packet allows right now. Without a packet nothing is allowed. */
export async function withLiveAuthority(
  root: string,
  listing: ReviewInboxSource,
  { buildCompanyShapeStatus }: ReviewInboxNeighbours,
) {
  const about = {
    schema: 'nuvro.review_inbox_live_authority.v1',
    source: 'company-shape-status',
    generatedAt: new Date().toISOString(),
  }
  try {
    const status = await buildCompanyShapeStatus(root)
    const items = listing.items.map(item => ({
      ...item,
      currentAuthority: buildReviewInboxCurrentAuthority(item, status),
      currentHumanAsk: buildReviewInboxCurrentHumanAsk(item, status),
      currentMission: buildReviewInboxMissionChecklist(item, status),
    }))
    const liveAuthority = {
      ...about,
      statusGeneratedAt: status.generatedAt ?? null,
      statusVerdict: status.verdict ?? null,
      safeToAct: status.splitLaneDecision?.safeToAct === true,
      externalActionsAllowed: status.splitLaneDecision?.externalActionsAllowed === true,
    }
    return { ...listing, items, liveAuthority }
  } catch (error) {
    const nothing = { safeToAct: false, externalActionsAllowed: false }
    return {
      ...listing,
      liveAuthority: { ...about, status: 'unavailable', error: messageOf(error), ...nothing },
    }
  }
}
