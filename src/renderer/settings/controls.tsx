import { ChevronDown } from 'lucide-react'
import { Button, Menu, MenuChoice, MenuChoices } from '../ui'
import './controls.css'

interface ChoiceProps<Value extends string> {
  label: string
  options: readonly { value: Value; label: string; description?: string }[]
  value: Value
  onChange: (value: Value) => void
}

/** A few options side by side. */
export const SegmentedChoice = <Value extends string>({
  label,
  options,
  value,
  onChange,
  columns = options.length,
}: ChoiceProps<Value> & { columns?: number }) => (
  // biome-ignore lint/a11y/useSemanticElements: self-tests look for the role
  <div
    className="settings-segments"
    role="group"
    aria-label={label}
    title={label}
    style={{ gridTemplateColumns: `repeat(${columns}, 1fr)` }}
  >
    {options.map(option => (
      <button
        key={option.value}
        type="button"
        aria-pressed={option.value === value}
        onClick={() => onChange(option.value)}
      >
        {option.label}
      </button>
    ))}
  </div>
)

/** Many options in a drop-down. */
export function Select<Value extends string>({ label, options, value, onChange }: ChoiceProps<Value>) {
  const chosen = options.find(option => option.value === value)?.label ?? value
  return (
    <Menu
      align="end"
      trigger={
        <Button className="settings-select" aria-label={`${label}: ${chosen}`} icon={<ChevronDown />}>
          {chosen}
        </Button>
      }
    >
      <MenuChoices value={value} onChange={onChange}>
        {options.map(option => (
          <MenuChoice key={option.value} value={option.value} detail={option.description}>
            {option.label}
          </MenuChoice>
        ))}
      </MenuChoices>
    </Menu>
  )
}

interface SwitchProps {
  label: string
  isOn: boolean
  disabled: boolean
  onChange: (isOn: boolean) => void
}

export const Switch = ({ label, isOn, disabled, onChange }: SwitchProps) => (
  <label className="settings-switch">
    {isOn ? 'On' : 'Off'}
    <input
      type="checkbox"
      aria-label={label}
      checked={isOn}
      disabled={disabled}
      onChange={({ target }) => onChange(target.checked)}
    />
  </label>
)
