import { CardFrame, type FrameProps } from './CardFrame'
import { differingLabels } from './differingLabels'
import type { Fact } from './Facts'
import './optionCompare.css'
import { useOwnOr } from './useOwnOr'
import { useSettle } from './useSettle'

export interface Option {
  id: string
  title: string
  datum: string
  facts: Fact[]
}

export interface OptionCompareProps extends FrameProps {
  title: string
  options: Option[]
  selectedID?: string
  chooseLabel?: string
  chosenLabel?: string
  onSelect?: (option: Option) => void
}

/** Options side by side. What they don't have in common stands out. */
export function OptionCompare({
  title,
  options,
  selectedID,
  chooseLabel = 'Choose',
  chosenLabel = 'Chosen',
  onSelect,
  ...frame
}: OptionCompareProps) {
  const [chosen, choose] = useOwnOr<string | undefined>(selectedID, undefined)
  const { settle, settled } = useSettle()
  const differing = differingLabels(options)
  return (
    <CardFrame {...frame}>
      <h3 className="ui-kit-title">{title}</h3>
      <div className="ui-kit-options">
        {options.map(option => {
          const isChosen = option.id === chosen
          return (
            <button
              key={option.id}
              type="button"
              aria-pressed={isChosen}
              onClick={() => {
                choose(option.id)
                settle(option.id)
                onSelect?.(option)
              }}
            >
              <strong>{option.title}</strong>
              <b>{option.datum}</b>
              {option.facts.map(({ label, value }) => (
                <span key={label} data-differs={differing.has(label) || undefined}>
                  {label} <em>{value}</em>
                </span>
              ))}
              <small data-settle={isChosen ? settled(option.id) : undefined}>
                {isChosen ? chosenLabel : chooseLabel}
              </small>
            </button>
          )
        })}
      </div>
    </CardFrame>
  )
}
