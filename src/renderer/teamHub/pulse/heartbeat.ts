/** How alive a team is, from the posts of its feed. */

import { HOUR_MS } from '../../../lib/base/durations'
import { count, firstBy } from '../../../lib/base/lists'
import { compactInlineText } from '../../../lib/base/text/plainText'
import type { GmSnapshot, ProjectTeamMember } from '../../../types'

export const LIVE_MS = 300_000
const PREVIEW_LENGTH = 140

export interface HeartbeatPost {
  id: string
  created_at: string
  post_type?: string
  agent_id?: string
  agent_name?: string
  content?: string
  metadata?: {
    tuskel?: { kind?: unknown; claim_id?: string; refs?: string[]; status?: string }
    _pulse?: boolean
  }
}

export interface HeartbeatMember {
  role: string
  nuvro?: { last_active?: string | null }
}

export function computeHeartbeatStats(
  posts: readonly HeartbeatPost[],
  roster: readonly HeartbeatMember[],
  now = Date.now(),
) {
  const hourStart = new Date(now).setMinutes(0, 0, 0)
  const sparkBuckets = Array<number>(24).fill(0)
  for (const time of posts.filter(isAgentPost).map(timeOf))
    if (time >= hourStart - 23 * HOUR_MS)
      sparkBuckets[Math.min(23, Math.max(0, 23 - Math.floor((hourStart + HOUR_MS - time) / HOUR_MS)))]!++

  const today = posts.filter(post => new Date(timeOf(post)).toDateString() === new Date(now).toDateString())
  const byAgents = today.filter(isAgentPost)
  return {
    pulsesToday:
      count(today, post => kindOf(post) === 'pulse' || Boolean(post.metadata?._pulse)) || byAgents.length,
    agentPostsToday: byAgents.length,
    completedToday: count(today, post => kindOf(post) === 'result'),
    needsAttention: count(today, post => kindOf(post) === 'failed' || kindOf(post) === 'escalation'),
    workingNow: count(roster, ({ nuvro }) => now - Date.parse(nuvro?.last_active ?? '') < LIVE_MS),
    lastAgentPostIso: firstBy(byAgents, post => -timeOf(post))?.created_at,
    sparkBuckets,
  }
}

/** Claimed work that hasn't ended, and the latest that did. */
export function openFeedClaims(posts: readonly HeartbeatPost[]) {
  const ofKind = (kind: string) => posts.filter(post => kindOf(post) === kind)
  const [results, failed] = [ofKind('result'), ofKind('failed')]
  const ended = new Set(
    [...results, ...failed].flatMap(({ metadata }) => [
      metadata?.tuskel?.claim_id,
      ...(metadata?.tuskel?.refs ?? []),
    ]),
  )
  const isOpen = ({ id, metadata }: HeartbeatPost) =>
    ['open', 'working'].includes(metadata?.tuskel?.status ?? 'open') &&
    !ended.has(id) &&
    !ended.has(metadata?.tuskel?.claim_id ?? id)
  return {
    claims: ofKind('claim')
      .filter(isOpen)
      .map(post => ({
        id: post.id,
        agentId: post.agent_id,
        agentName: post.agent_name || 'Agent',
        preview: compactInlineText(post.content ?? '', PREVIEW_LENGTH),
        startedAt: post.created_at,
      })),
    recentResults: results.slice(0, 3),
    recentFailed: failed.slice(0, 2),
  }
}

/** A project's own feed in the form of a business's. The snapshot has ended work; a claim is a member's latest word. */
export function heartbeatOfProject(
  { feed, roster }: GmSnapshot,
  team: readonly ProjectTeamMember[],
  isWorking: (slug: string) => boolean,
) {
  const postOf = (
    id: string,
    slug: string,
    kind: string,
    content: string,
    at: string | null,
  ): HeartbeatPost => ({
    id,
    content,
    created_at: at ?? '',
    post_type: 'agent_post',
    agent_id: slug,
    agent_name: team.find(member => member.slug === slug)?.name ?? slug,
    metadata: { tuskel: { kind: kind === 'ask' ? 'escalation' : kind } },
  })
  const claims = team.flatMap(({ slug, loopStatus }) => {
    const event = loopStatus?.running && loopStatus.tuskelEvent
    return event && event.kind === 'claim'
      ? [postOf(event.id, slug, 'claim', event.content, event.created_at)]
      : []
  })
  return {
    feedPosts: [
      ...claims,
      ...feed.map(item =>
        postOf(item.id, item.member, item.kind, item.content || item.title, item.createdAt),
      ),
    ],
    sortedRoster: roster.map(({ slug }) => ({
      role: 'agent',
      // As in the rows beside it, members who have just finished don't count.
      nuvro: { last_active: isWorking(slug) ? new Date().toISOString() : null },
    })),
  }
}

const isAgentPost = (post: HeartbeatPost) => post.post_type === 'agent_post'
const timeOf = (post: HeartbeatPost) => Date.parse(post.created_at)
const kindOf = (post: HeartbeatPost) => post.metadata?.tuskel?.kind
