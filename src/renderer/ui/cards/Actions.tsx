import { Button } from '../Button'

export interface CardAction {
  id: string
  label: string
  primary?: boolean
}

export const Actions = ({
  actions,
  onAction,
}: {
  actions: CardAction[]
  onAction?: (action: CardAction) => void
}) =>
  actions.map(action => (
    <Button
      key={action.id}
      look={action.primary ? 'primary' : 'quiet'}
      data-action={action.id}
      onClick={() => onAction?.(action)}
    >
      {action.label}
    </Button>
  ))
