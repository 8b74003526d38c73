import { ChevronsUpDown, Plus, Search } from 'lucide-react'
import { Fragment } from 'react'
import { KeyCap } from '../KeyCap'
import { CardFrame, type FrameProps } from './CardFrame'
import { useOwnOr } from './useOwnOr'
import './workspaceNav.css'

export interface NavItem {
  id: string
  label: string
  section?: string
  count?: number
}

export interface WorkspaceNavProps extends FrameProps {
  workspace: string
  subtitle?: string
  items: NavItem[]
  activeID?: string
  searchPlaceholder?: string
  onSelect?: (item: NavItem) => void
  onCreate?: () => void
  onSearch?: (text: string) => void
}

export function WorkspaceNav({
  workspace,
  subtitle,
  items,
  activeID,
  searchPlaceholder = 'Quick search',
  onSelect,
  onCreate,
  onSearch,
  ...frame
}: WorkspaceNavProps) {
  const [active, setActive] = useOwnOr(activeID, items[0]?.id)
  return (
    <CardFrame {...frame}>
      <nav className="ui-kit-nav" aria-label="Workspace">
        <header className="ui-kit-row">
          <span className="ui-kit-badge" aria-hidden="true">
            {workspace.trim()[0]?.toUpperCase() ?? 'N'}
          </span>
          <span className="ui-kit-grow">
            <strong>{workspace}</strong>
            {subtitle && <small>{subtitle}</small>}
          </span>
          <ChevronsUpDown />
        </header>
        <label className="ui-text-field-box">
          <Search />
          <input
            type="search"
            aria-label="Quick search"
            placeholder={searchPlaceholder}
            onChange={({ target }) => onSearch?.(target.value)}
          />
          <KeyCap>/</KeyCap>
        </label>
        <button type="button" className="ui-kit-item" onClick={onCreate}>
          <Plus />
          New task
        </button>
        {items.map((item, at) => (
          <Fragment key={item.id}>
            {item.section && item.section !== items[at - 1]?.section && <h4>{item.section}</h4>}
            <button
              type="button"
              className="ui-kit-item"
              aria-current={item.id === active ? 'page' : undefined}
              onClick={() => {
                setActive(item.id)
                onSelect?.(item)
              }}
            >
              <span className="ui-kit-grow">{item.label}</span>
              {item.count !== undefined && <span className="ui-kit-quiet">{item.count}</span>}
            </button>
          </Fragment>
        ))}
      </nav>
    </CardFrame>
  )
}
