import { Button } from '../Button'
import { CardFrame, type FrameProps } from './CardFrame'
import './insightCard.css'

export interface InsightCardProps extends FrameProps {
  insight: string
  metrics: { label: string; value: string | number }[]
  action?: string
  onAction?: () => void
}

export const InsightCard = ({ insight, metrics, action, onAction, ...frame }: InsightCardProps) => (
  <CardFrame {...frame}>
    <h3 className="ui-kit-title">{insight}</h3>
    <dl className="ui-kit-metrics">
      {metrics.map(({ label, value }) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
    {action && (
      <footer className="ui-kit-footer">
        <Button onClick={onAction}>{action}</Button>
      </footer>
    )}
  </CardFrame>
)
