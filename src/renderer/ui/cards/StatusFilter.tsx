import { Tabs } from 'radix-ui'
import { CardFrame, type FrameProps } from './CardFrame'
import { StatusMark, statusLabel } from './Status'
import './statusFilter.css'
import { useOwnOr } from './useOwnOr'

export interface StatusFilterProps extends FrameProps {
  items: { id: string; title: string; status: string }[]
  /** `all`, or one of the items' own. */
  status?: string
  onStatusChange?: (status: string) => void
}

const ALL = 'all'

export function StatusFilter({ items, status, onStatusChange, ...frame }: StatusFilterProps) {
  const [chosen, choose] = useOwnOr(status, ALL, onStatusChange)
  const counts = new Map([[ALL, items.length]])
  for (const { status } of items) counts.set(status, (counts.get(status) ?? 0) + 1)
  return (
    <CardFrame {...frame}>
      <Tabs.Root value={chosen} onValueChange={choose}>
        <Tabs.List className="ui-kit-tabs" aria-label="Status">
          {[...counts].map(([name, count]) => (
            <Tabs.Trigger key={name} value={name}>
              {name === ALL ? 'All' : statusLabel(name)} <span>{count}</span>
            </Tabs.Trigger>
          ))}
        </Tabs.List>
        <Tabs.Content value={chosen} tabIndex={-1}>
          <ul className="ui-kit-list">
            {items
              .filter(item => chosen === ALL || item.status === chosen)
              .map(item => (
                <li key={item.id} className="ui-kit-item">
                  <StatusMark status={item.status} />
                  <span className="ui-kit-grow">{item.title}</span>
                  <span className="ui-kit-quiet">{statusLabel(item.status)}</span>
                </li>
              ))}
          </ul>
        </Tabs.Content>
      </Tabs.Root>
    </CardFrame>
  )
}
