import { Actions, type CardAction } from './Actions'
import { CardFrame, type FrameProps } from './CardFrame'

export interface RecommendationProps extends FrameProps {
  title: string
  detail: string
  confidence?: string
  actions?: CardAction[]
  onAction?: (action: CardAction) => void
}

const laterOrAccept = [
  { id: 'later', label: 'Later' },
  { id: 'accept', label: 'Accept', primary: true },
]

export const Recommendation = ({
  title,
  detail,
  confidence,
  actions = laterOrAccept,
  onAction,
  ...frame
}: RecommendationProps) => (
  <CardFrame {...frame}>
    <h3 className="ui-kit-title">{title}</h3>
    <p>{detail}</p>
    <footer className="ui-kit-footer">
      <span className="ui-kit-quiet">{confidence}</span>
      <Actions actions={actions} onAction={onAction} />
    </footer>
  </CardFrame>
)
