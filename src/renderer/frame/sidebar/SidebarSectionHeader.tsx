import { ChevronDown, ChevronRight, Plus } from 'lucide-react'
import { RowButton } from './RowButton'

export interface SidebarSectionHeaderProps {
  label: string
  expanded: boolean
  count?: number
  onToggle: () => void
  /** What a press on the label does instead of folding. */
  onOpen?: () => void
  onAdd?: () => void
  addTitle?: string
}

export const SidebarSectionHeader = ({
  label,
  expanded,
  count,
  onToggle,
  onOpen = onToggle,
  onAdd,
  addTitle = 'Add',
}: SidebarSectionHeaderProps) => (
  <div className="frame-row frame-section" data-quiet>
    <RowButton title={`${expanded ? 'Collapse' : 'Expand'} ${label}`} onClick={onToggle}>
      {expanded ? <ChevronDown /> : <ChevronRight />}
    </RowButton>
    <button
      type="button"
      className="frame-row-main"
      data-sidebar-project-subsection={label.toLowerCase()}
      onClick={onOpen}
    >
      {label}
      {count !== undefined && <small>{count}</small>}
    </button>
    {onAdd && (
      <RowButton title={addTitle} onClick={onAdd}>
        <Plus />
      </RowButton>
    )}
  </div>
)
