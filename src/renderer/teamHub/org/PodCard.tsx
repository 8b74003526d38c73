import { type ReactNode, useState } from 'react'
import { pluralize } from '../../../lib/base/text/pluralize'
import { Dot } from '../board/marks'
import type { OrgMember, PodNode } from './orgTree'

interface PodCardProps {
  node: PodNode
  nameOf(slug: string): string
  cardsOf(members: readonly OrgMember[]): ReactNode
}

export function PodCard({ node, nameOf, cardsOf }: PodCardProps) {
  const { pod, children, members, missingMembers, distinctMemberCount, activeCount } = node
  const [isOpen, setOpen] = useState(node.depth === 0)
  const checker = pod.verifier && `Checked by ${nameOf(pod.verifier)}`
  const checksOwnWork = [pod.lead, ...pod.members].includes(pod.verifier ?? '')
  const owned = `Owns ${pod.owns.join(', ')}`
  return (
    <section className="team-hub-pod" data-team-pod-card={pod.slug} data-team-pod-active={activeCount}>
      <button
        type="button"
        className="team-hub-line"
        aria-expanded={isOpen}
        data-team-pod-toggle={pod.slug}
        onClick={() => setOpen(!isOpen)}
      >
        <small aria-hidden="true">{isOpen ? '▾' : '▸'}</small>
        <strong>{pod.name}</strong>
        <small title={`Lead: ${nameOf(pod.lead)}`}>Lead {nameOf(pod.lead)}</small>
        {checker && (
          <small title={checker} data-tone={checksOwnWork ? 'warning' : undefined}>
            {checker}
          </small>
        )}
        <small data-team-pod-member-count={distinctMemberCount}>
          {pluralize(distinctMemberCount, 'member')}
        </small>
        {activeCount > 0 && (
          <span className="team-hub-badge" data-tone="success" data-team-pod-active-pill="true">
            <Dot tone="success" pulses /> {activeCount} active
          </span>
        )}
      </button>
      {pod.owns.length > 0 && <small title={owned}>{owned}</small>}
      <div hidden={!isOpen} data-team-pod-body={pod.slug}>
        {children.map(child => (
          <PodCard key={child.pod.slug} node={child} nameOf={nameOf} cardsOf={cardsOf} />
        ))}
        {cardsOf(members)}
        {missingMembers.map(slug => (
          <span key={slug} className="team-hub-badge" data-tone="warning" data-team-pod-missing={slug}>
            Missing: {slug}
          </span>
        ))}
      </div>
    </section>
  )
}
