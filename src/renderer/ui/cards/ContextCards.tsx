import { CardFrame, type FrameProps } from './CardFrame'
import './contextCards.css'

export interface ContextCardsProps extends FrameProps {
  items: { id: string; title: string; size?: string; excerpt?: string; kind?: string; source?: string }[]
}

export const ContextCards = ({ items, ...frame }: ContextCardsProps) => (
  <CardFrame {...frame} density="quiet">
    <ul className="ui-kit-context">
      {items.map(({ id, title, size, excerpt, kind = 'Md', source }) => (
        <li key={id} className="ui-card">
          <header className="ui-kit-row">
            <strong className="ui-kit-grow">{title}</strong>
            <small>{size}</small>
          </header>
          <p>{excerpt}</p>
          <small>
            {kind} · {source}
          </small>
        </li>
      ))}
    </ul>
  </CardFrame>
)
