import type { LifeAppEngine } from '../../../types'
import { Menu, MenuChoice, MenuChoices } from '../../ui'
import { PickerButton } from '../picker/PickerButton'
import { LIFE_APP_ENGINES } from './lifeAppEngine'

export interface EngineToggleProps {
  engine: LifeAppEngine
  onChange: (engine: LifeAppEngine) => void
}

/** The small choice of who answers in the life apps. */
export function EngineToggle({ engine, onChange }: EngineToggleProps) {
  const chosen = LIFE_APP_ENGINES.find(({ value }) => value === engine)
  return (
    <Menu
      trigger={
        <PickerButton size="small" aria-label={`Engine: ${chosen?.label}`}>
          {chosen?.label}
        </PickerButton>
      }
    >
      <MenuChoices value={engine} onChange={onChange}>
        {LIFE_APP_ENGINES.map(({ value, label, description }) => (
          <MenuChoice key={value} value={value} detail={description}>
            {label}
          </MenuChoice>
        ))}
      </MenuChoices>
    </Menu>
  )
}
