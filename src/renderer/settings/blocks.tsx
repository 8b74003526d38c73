import type { ComponentProps, ReactNode } from 'react'
import './blocks.css'

export type Tone = 'success' | 'warning' | 'danger' | 'neutral'

interface GroupProps extends Omit<ComponentProps<'section'>, 'title'> {
  title: string
  /** At the right of the title. */
  aside?: ReactNode
}

/** Rows that belong together, under their title. */
export const Group = ({ title, aside, children, ...rest }: GroupProps) => (
  <section aria-label={title} {...rest} className="settings-group">
    <header>
      <h4>{title}</h4>
      {aside}
    </header>
    <div className="settings-rows">{children}</div>
  </section>
)

interface RowProps extends Omit<ComponentProps<'div'>, 'title'> {
  /** A dot before the title. The row's words say the same. */
  dot?: Tone
  icon?: ReactNode
  title: ReactNode
  detail?: ReactNode
  controls?: ReactNode
}

/** One thing and what can be done about it. Its children stand below, over the whole width. */
export const Row = ({ dot, icon, title, detail, controls, children, ...rest }: RowProps) => (
  <div {...rest} className="settings-row">
    <div className="settings-row-line">
      {dot && <span className="settings-dot" data-tone={dot} />}
      {icon && <span className="settings-row-icon">{icon}</span>}
      <div className="settings-row-words">
        <strong>{title}</strong>
        {detail && <small>{detail}</small>}
      </div>
      {controls && <div className="settings-row-controls">{controls}</div>}
    </div>
    {children}
  </div>
)

/** A line of news. Nothing is drawn without words. */
export const Note = ({ tone = 'neutral', children, ...rest }: ComponentProps<'div'> & { tone?: Tone }) =>
  children ? (
    <div {...rest} className="settings-note" data-tone={tone} role={tone === 'danger' ? 'alert' : 'status'}>
      {children}
    </div>
  ) : null

export const Badge = ({ tone = 'neutral', ...rest }: ComponentProps<'span'> & { tone?: Tone }) => (
  <span {...rest} className="settings-badge" data-tone={tone} />
)

export const Command = ({ children }: { children: string }) => (
  <code className="settings-command">{children}</code>
)
