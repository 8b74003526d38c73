import type { ReactNode } from 'react'
import './facts.css'

export interface Fact {
  label: string
  value: ReactNode
}

/** Values to be seen at a glance, each over its label. Those without a value are left out. */
export const Facts = ({ facts }: { facts: (Fact | false | undefined | '')[] }) => {
  const shown = facts.filter(fact => fact !== undefined && fact !== false && fact !== '')
  if (shown.length === 0) return null
  return (
    <dl className="ui-kit-facts">
      {shown.map(({ label, value }) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  )
}
