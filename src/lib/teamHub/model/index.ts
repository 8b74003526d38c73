/**
 * The team hub model: who does what, and what comes next. It is pure and needs no Node.js, so the hub's views and
 * the background loop build the same one. Files of this folder import each other directly, never through here.
 */
export * from '../teamHubLite'
export { parseMemberReviewCommand } from './board/reviewGate'
export { buildTeamHubSimRows, findTeamHubMemberReviewGate } from './board/simRows'
export { buildTeamHubModel } from './buildModel'
export { taskAcceptedAt, taskCountsAsAcceptedProof, taskIsCertifiedReviewCard } from './gm/acceptance'
export { teamHubMemberSearchText, teamHubRoomMatchesMemberSearch } from './rooms/memberSearch'
export * from './shared/labels'
export * from './shared/ranks'
export { clipPacketLine, goalCopyForCommand, humanizeSlug } from './shared/text'
export type * from './types'
