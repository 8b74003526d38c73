/** A team as an organisation: pods within pods, and who reports to whom. */

import { count, sortedBy } from '../../../lib/base/lists'
import { joinParts } from '../../../lib/teamHub/model/shared/text'
import type { ProjectPod, ProjectPodWarning } from '../../../types'

export interface OrgMember {
  slug: string
  name: string
  role?: string
  engine?: string
  /** At work right now. */
  present?: boolean
  workingSince?: number | null
  activity?: string
  loopStatus?: { state: string } | null
  alwaysOn?: { on: boolean }
}

export interface PodNode {
  pod: ProjectPod
  depth: number
  children: PodNode[]
  members: OrgMember[]
  missingMembers: string[]
  /** These two include the pods below. */
  distinctMemberCount: number
  activeCount: number
}

export interface ReportLine {
  from: string
  to: string
}

const STATUSES = ['Needs you', 'Working', 'Holding', 'Resting'] as const
type OrgStatus = (typeof STATUSES)[number]

export function orgMemberStatus({ present, loopStatus, alwaysOn }: OrgMember): OrgStatus {
  if (present) return 'Working'
  if (loopStatus?.state === 'needs_you' || loopStatus?.state === 'blocked') return 'Needs you'
  return alwaysOn?.on ? 'Holding' : 'Resting'
}

export const orgStatusRank = (status: OrgStatus): number => STATUSES.indexOf(status)

export const sortOrgMembers = (members: readonly OrgMember[]): OrgMember[] =>
  sortedBy(
    members.toSorted(byName),
    member => orgStatusRank(orgMemberStatus(member)),
    ({ slug }) => Number(slug !== 'nuvro'),
  )

export function memberEngineLabel(
  choice: { label: string; engineId: string; model?: string } | undefined,
  member: Pick<OrgMember, 'engine'>,
  catalog: Partial<Record<string, readonly { id: string; label: string }[]>>,
): string {
  const engine = choice?.label.trim() || member.engine?.trim()
  const model =
    choice?.model && (catalog[choice.engineId]?.find(({ id }) => id === choice.model)?.label ?? choice.model)
  return engine ? joinParts([engine, model]) : ''
}

/** A member reports to one lead: the first. */
export function groupMembersByReports(members: readonly OrgMember[], lines: readonly ReportLine[]) {
  const sorted = sortOrgMembers(members)
  const unplaced = new Set(sorted)
  const groups = sorted.flatMap(lead => {
    const slugs = new Set(
      lines.filter(({ from, to }) => from === lead.slug && to !== from).map(({ to }) => to),
    )
    const reports = [...unplaced].filter(({ slug }) => slugs.has(slug))
    for (const report of reports) unplaced.delete(report)
    const group = {
      key: `reports:${lead.slug}`,
      label: `${lead.name}'s reports`,
      parentSlug: lead.slug,
      declared: true,
      members: reports,
    }
    return reports.length > 0 ? [group] : []
  })
  const rest = {
    key: 'team',
    label: groups.length > 0 ? 'Rest of the team' : 'Team',
    parentSlug: null,
    declared: false,
    members: [...unplaced],
  }
  return unplaced.size > 0 ? [...groups, rest] : groups
}

/** A pod's members report to its lead, and its lead to the lead of the pod above. */
export const reportLinesOf = (pods: readonly ProjectPod[]): ReportLine[] =>
  pods.flatMap(({ slug, lead, members }) =>
    [...members, ...pods.filter(pod => pod.parent === slug).map(pod => pod.lead)].map(to => ({
      from: lead,
      to,
    })),
  )

export function buildPodTree(
  given: readonly ProjectPod[],
  known: readonly ProjectPodWarning[],
  members: readonly OrgMember[],
) {
  const pods = given.filter(
    (pod, index) => pod && given.findIndex(other => other?.slug === pod.slug) === index,
  )
  const { parents, warnings } = soundParents(pods)
  const bySlug = new Map(members.map(member => [member.slug, member]))

  const nodesUnder = (parent: string | undefined, depth: number): PodNode[] =>
    pods
      .filter(pod => parents.get(pod.slug) === parent)
      .sort(byName)
      .map(pod => {
        const node = {
          children: nodesUnder(pod.slug, depth + 1),
          members: pod.members.flatMap(slug => bySlug.get(slug) ?? []),
        }
        const all = [...new Set(everyoneIn(node))]
        return {
          pod,
          depth,
          ...node,
          missingMembers: pod.members.filter(slug => !bySlug.has(slug)),
          distinctMemberCount: all.length,
          activeCount: count(all, member => orgMemberStatus(member) === 'Working'),
        }
      })

  const assigned = new Set(pods.flatMap(pod => pod.members))
  return {
    roots: nodesUnder(undefined, 0),
    unassignedMembers: members.filter(({ slug }) => !assigned.has(slug)),
    warnings: [...known, ...warnings],
  }
}

/** Each pod's parent, without missing parents and circles. */
function soundParents(pods: readonly ProjectPod[]) {
  const parents = new Map<string, string>()
  const warnings: ProjectPodWarning[] = []
  const names = new Map(pods.map(({ slug, name }) => [slug, name]))
  const warn = (code: string, pod: string, what: string) =>
    warnings.push({ code, pod, message: `"${names.get(pod)}" ${what}` })
  for (const { slug, parent } of pods) {
    if (!parent) continue
    if (parent !== slug && names.has(parent)) parents.set(slug, parent)
    else warn('parent_missing', slug, 'points to a parent Pod that does not exist.')
  }
  for (const { slug } of pods) {
    const walk = new Set<string>()
    let last = slug
    for (let pod: string | undefined = slug; pod; pod = parents.get(pod)) {
      if (walk.has(pod)) {
        parents.delete(last)
        warn('parent_cycle', last, 'loops back to itself through its parents.')
        break
      }
      walk.add(pod)
      last = pod
    }
  }
  return { parents, warnings }
}

const everyoneIn = ({ members, children }: Pick<PodNode, 'members' | 'children'>): OrgMember[] => [
  ...members,
  ...children.flatMap(everyoneIn),
]

const byName = (one: { name: string }, other: { name: string }) => one.name.localeCompare(other.name)
