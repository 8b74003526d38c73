import { FileText, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { oneLine } from '../../../lib/base/text/plainText'
import { joinParts } from '../../../lib/teamHub/model/shared/text'
import type { TaskProjectionTask } from '../../../types'
import { withShortIds } from '../../tasks/model/taskLines'
import { type Tone, ToneDot } from '../../tasks/runs/ToneDot'
import { Button, Disclosure } from '../../ui'
import type { ProofTrailItem } from './proofTrail'

const TASKS_SHOWN = 8

const PROOF_STATES: Record<ProofTrailItem['state'], { tone: Tone; label: string }> = {
  passed: { tone: 'success', label: 'Passed' },
  running: { tone: 'working', label: 'Running' },
  needs: { tone: 'warning', label: 'Needs you' },
  missing: { tone: 'muted', label: 'No proof yet' },
}

export const ProofTrailRow = ({ label, detail, state, score }: ProofTrailItem) => (
  <div className="projects-brain-row">
    <ToneDot {...PROOF_STATES[state]} />
    <span title={label}>{label}</span>
    {score !== null && <b>{score}</b>}
    <small>{withShortIds(detail)}</small>
  </div>
)

interface PanelSectionProps {
  title: string
  count: number
  activeSlug?: string
  startsOpen?: boolean
  children: ReactNode
}

export const PanelSection = ({
  title,
  count,
  activeSlug,
  startsOpen = title === 'Team',
  children,
}: PanelSectionProps) => (
  <Disclosure
    className="projects-brain-section"
    defaultOpen={startsOpen}
    heading={
      <>
        <span>{title}</span>
        {activeSlug && <small title={activeSlug}>{oneLine(activeSlug, 18)}</small>}
        <small>{count}</small>
      </>
    }
  >
    {children}
  </Disclosure>
)

export const PanelListItem = ({
  label,
  isSelected,
  onSelect,
}: {
  label: string
  isSelected: boolean
  onSelect: () => void
}) => (
  <button
    type="button"
    className="projects-brain-item"
    title={label}
    aria-current={isSelected || undefined}
    onClick={onSelect}
  >
    <span>{label}</span>
  </button>
)

export function PanelTasksSection({ tasks }: { tasks: readonly TaskProjectionTask[] }) {
  const open = tasks.filter(({ status }) => status !== 'done')
  if (open.length === 0) return null
  return (
    <PanelSection title="Tasks" count={open.length}>
      {open.slice(0, TASKS_SHOWN).map(task => (
        <PanelTaskRow key={task.id} task={task} />
      ))}
    </PanelSection>
  )
}

const PanelTaskRow = ({
  task: { title, status, claimed_by, current_version = 0 },
}: {
  task: TaskProjectionTask
}) => (
  <div className="projects-brain-row">
    <ToneDot tone={status === 'claimed' ? 'accent' : 'muted'} />
    <span title={title}>{title}</span>
    <small>{joinParts([status, claimed_by, `v${current_version}`])}</small>
  </div>
)

interface AttachedDocsProps {
  paths: readonly string[]
  onAdd: () => void
  onRemove: (path: string) => void
}

export const AttachedDocsSection = ({ paths, onAdd, onRemove }: AttachedDocsProps) => (
  <PanelSection title="Attached docs" count={paths.length} startsOpen={paths.length > 0}>
    {paths.map(path => (
      <div key={path} className="projects-brain-item" title={path}>
        <FileText />
        <span>{path.split('/').at(-1)}</span>
        <Button look="quiet" size="small" title="Remove" aria-label="Remove" onClick={() => onRemove(path)}>
          <X />
        </Button>
      </div>
    ))}
    <Button look="quiet" size="small" onClick={onAdd}>
      Add doc…
    </Button>
  </PanelSection>
)
