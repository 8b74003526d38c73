import { ChevronsUpDown } from 'lucide-react'
import { Button, Menu, MenuChoice, MenuChoices } from '../../ui'
import './choiceField.css'

export interface ChoiceFieldProps<Id extends string> {
  label: string
  value: Id | undefined
  options: readonly { id: Id; label: string; ready?: boolean }[]
  onChange: (id: Id) => void
}

export function ChoiceField<Id extends string>({ label, value, options, onChange }: ChoiceFieldProps<Id>) {
  const chosen = options.find(({ id }) => id === value)?.label ?? value ?? 'Default'
  return (
    <div className="members-choice">
      <span aria-hidden="true">{label}</span>
      <Menu
        trigger={
          <Button aria-label={`${label}: ${chosen}`} icon={<ChevronsUpDown />}>
            {chosen}
          </Button>
        }
      >
        <MenuChoices value={value ?? ('' as Id)} onChange={onChange}>
          {options.map(({ id, label, ready }) => (
            <MenuChoice key={id} value={id} disabled={ready === false}>
              {ready === false ? `${label} · needs setup` : label}
            </MenuChoice>
          ))}
        </MenuChoices>
      </Menu>
    </div>
  )
}
