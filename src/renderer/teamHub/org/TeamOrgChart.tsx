/** The members by the pods that the project declares in `nuvro/pods/`, or by whom they report to. It only reads. */
import { useEffect, useState } from 'react'
import type { TeamHubSimRow } from '../../../lib/teamHub/model'
import { waitsOnPerson } from '../../../lib/teamHub/model/board/simState'
import type { MemberBrainConfig, Project, ProjectPodsSnapshot, ProjectTeamMember } from '../../../types'
import { engineDisplayLabel, useEnginesState } from '../../engines'
import { useWorkbench } from '../../frame'
import { SegmentedChoice } from '../../settings/controls'
import { Button, startPolling } from '../../ui'
import { Elapsed, Section } from '../board/marks'
import { humanizeWorkLine } from '../board/workLines'
import { memberActorId } from '../state/actorId'
import { HUB_POLL_MS } from '../state/signals'
import './org.css'
import {
  buildPodTree,
  groupMembersByReports,
  memberEngineLabel,
  type OrgMember,
  orgMemberStatus,
  reportLinesOf,
  sortOrgMembers,
} from './orgTree'
import { PodCard } from './PodCard'

const GROUPINGS = [
  { value: 'pods', label: 'By pod' },
  { value: 'leads', label: 'By lead' },
]

interface TeamOrgChartProps {
  project: Project
  team: readonly ProjectTeamMember[]
  /** Matches of the search. */
  rows: readonly TeamHubSimRow[]
  onOpenMember(actorId: string): void
}

export function TeamOrgChart({ project, team, rows, onOpenMember }: TeamOrgChartProps) {
  const { snapshot, brains } = usePodsAndEngines(project.path ?? '')
  const models = useEnginesState(engines => engines.models)
  const [grouping, setGrouping] = useState('pods')
  const [selectedSlug, select] = useState<string>()

  const rowOf = ({ slug }: { slug: string }) =>
    rows.find(row => row.actorId === memberActorId(project.id, slug))
  const members = team.map(member => {
    const row = rowOf(member)
    return {
      ...member,
      loopStatus: row && waitsOnPerson(row.state) ? { state: 'needs_you' } : member.loopStatus,
      present: row?.state === 'Working',
      workingSince: row?.workingSince,
      activity: row && humanizeWorkLine(row.now),
    }
  })
  const pods = snapshot?.pods ?? []
  const { roots, unassignedMembers, warnings } = buildPodTree(pods, snapshot?.warnings ?? [], members)
  const isByPod = grouping === 'pods' && roots.length > 0
  const groups = isByPod
    ? [{ key: 'none', label: 'In no pod', members: unassignedMembers }].filter(group =>
        group.members.some(rowOf),
      )
    : groupMembersByReports(members, reportLinesOf(pods))

  function engineOf(member: OrgMember): string {
    const brain = brains[member.slug]
    const choice = brain && {
      label: engineDisplayLabel(brain.engine),
      engineId: brain.engine,
      model: brain.model,
    }
    return memberEngineLabel(choice, member, models) || 'No engine set'
  }

  function cardsOf(held: readonly OrgMember[]) {
    const selected = members.find(member => member.slug === selectedSlug && held.includes(member))
    return (
      <div className="team-hub-cards">
        {sortOrgMembers(held.filter(rowOf)).map(member => (
          <OrgMemberCard
            key={member.slug}
            member={member}
            engine={engineOf(member)}
            isSelected={member === selected}
            onPress={() => select(member === selected ? undefined : member.slug)}
          />
        ))}
        {selected && (
          <div className="team-hub-org-detail">
            <dl className="team-hub-facts">
              <OrgDetailRow label="Mission" value={selected.mission} />
              <OrgDetailRow label="Goal" value={selected.currentGoal} />
              <OrgDetailRow label="Engine" value={engineOf(selected)} />
            </dl>
            <Button size="small" onClick={() => onOpenMember(memberActorId(project.id, selected.slug))}>
              Open {selected.name}'s desk
            </Button>
          </div>
        )}
      </div>
    )
  }

  return (
    <div className="team-hub-org" data-team-hub-view="chart">
      {roots.length > 0 && (
        <SegmentedChoice label="Group members" options={GROUPINGS} value={grouping} onChange={setGrouping} />
      )}
      {snapshot?.ok === false && (
        <p role="alert" data-tone="danger">
          Could not read the pods. Trying again in a minute.
        </p>
      )}
      {warnings.map(({ message }) => (
        <p key={message} data-tone="warning">
          {message}
        </p>
      ))}
      {isByPod &&
        roots.map(node => (
          <PodCard
            key={node.pod.slug}
            node={node}
            nameOf={slug => team.find(member => member.slug === slug)?.name ?? slug}
            cardsOf={cardsOf}
          />
        ))}
      {groups.map(group => (
        <Section key={group.key} title={group.label}>
          {cardsOf(group.members)}
        </Section>
      ))}
    </div>
  )
}

function OrgMemberCard({
  member,
  engine,
  isSelected,
  onPress,
}: {
  member: OrgMember
  engine: string
  isSelected: boolean
  onPress(): void
}) {
  const status = orgMemberStatus(member)
  const tone = status === 'Needs you' ? 'accent' : status === 'Working' ? 'success' : 'muted'
  const role = member.role || 'Teammate'
  return (
    <button
      type="button"
      className="team-hub-card"
      aria-expanded={isSelected}
      data-tint={tone}
      data-team-org-card={member.slug}
      data-team-org-card-status={status}
      onClick={onPress}
    >
      <span className="team-hub-spread">
        <strong>{member.name}</strong>
        <span className="team-hub-badge" data-tone={tone}>
          {status}
          {member.present && <Elapsed since={member.workingSince} marker="data-team-org-elapsed" />}
        </span>
      </span>
      <small title={role}>{role}</small>
      {member.activity && <span>{member.activity}</span>}
      <small title={engine} data-team-org-card-engine={member.slug}>
        {engine}
      </small>
    </button>
  )
}

const OrgDetailRow = ({ label, value }: { label: string; value: string }) =>
  value && (
    <div data-team-org-detail={label.toLowerCase()}>
      <dt>{label}</dt>
      <dd title={value}>{value}</dd>
    </div>
  )

function usePodsAndEngines(projectPath: string) {
  const { bridge } = useWorkbench()
  const [snapshot, setSnapshot] = useState<ProjectPodsSnapshot>()
  const [brains, setBrains] = useState<Record<string, MemberBrainConfig>>({})
  useEffect(() => {
    function load(): void {
      bridge
        .listProjectPods(projectPath)
        .then(setSnapshot, () => setSnapshot({ ok: false, pods: [], warnings: [] }))
      // If this fails, cards name the engine of the member's own file.
      bridge.getMemberBrains(projectPath).then(
        answer => setBrains(answer.brains ?? {}),
        () => {},
      )
    }
    load()
    return startPolling(load, HUB_POLL_MS)
  }, [bridge, projectPath])
  return { snapshot, brains }
}
