import { Check, ChevronRight } from 'lucide-react'
import { DropdownMenu as Radix } from 'radix-ui'
import type { ReactElement, ReactNode } from 'react'
import { KeyCap } from './KeyCap'
import './float.css'
import './menu.css'

export interface MenuProps {
  /** The button that opens it. */
  trigger: ReactElement
  open?: boolean
  onOpenChange?: (open: boolean) => void
  side?: 'top' | 'right' | 'bottom' | 'left'
  align?: 'start' | 'center' | 'end'
  /** MenuItem, MenuChoices, MenuSwitch, SubMenu, MenuHeading and MenuLine. */
  children: ReactNode
}

export function Menu({ trigger, open, onOpenChange, side = 'bottom', align = 'start', children }: MenuProps) {
  return (
    <Radix.Root open={open} onOpenChange={onOpenChange}>
      <Radix.Trigger asChild>{trigger}</Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          className="ui-float ui-menu"
          side={side}
          align={align}
          sideOffset={4}
          collisionPadding={8}
          data-native-page-overlay=""
        >
          {children}
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  )
}

interface EntryProps {
  icon?: ReactNode
  /** A second, quieter line. */
  detail?: ReactNode
  shortcut?: string
  disabled?: boolean
  children: ReactNode
}

export interface MenuItemProps extends EntryProps {
  onSelect: () => void
  /** It takes something away. */
  danger?: boolean
}

export const MenuItem = ({ onSelect, danger, disabled, ...entry }: MenuItemProps) => (
  <Radix.Item
    asChild
    className="ui-menu-item"
    disabled={disabled}
    data-danger={danger || undefined}
    onSelect={onSelect}
  >
    <button type="button" disabled={disabled}>
      <Entry {...entry} />
    </button>
  </Radix.Item>
)

export interface MenuChoicesProps<Value extends string> {
  value: Value
  onChange: (value: Value) => void
  children: ReactNode
}

/** A group of MenuChoice entries of which one holds. */
export const MenuChoices = <Value extends string>({ value, onChange, children }: MenuChoicesProps<Value>) => (
  <Radix.RadioGroup value={value} onValueChange={next => onChange(next as Value)}>
    {children}
  </Radix.RadioGroup>
)

export const MenuChoice = ({ value, disabled, ...entry }: EntryProps & { value: string }) => (
  <Radix.RadioItem className="ui-menu-item" value={value} disabled={disabled}>
    <Entry {...entry} />
    <Mark />
  </Radix.RadioItem>
)

/** An entry that opens a menu of its own beside it. */
export const SubMenu = ({
  label,
  children,
  ...entry
}: Omit<EntryProps, 'shortcut'> & { label: ReactNode }) => (
  <Radix.Sub>
    <Radix.SubTrigger className="ui-menu-item" disabled={entry.disabled}>
      <Entry {...entry}>{label}</Entry>
      <ChevronRight className="ui-menu-end" />
    </Radix.SubTrigger>
    <Radix.Portal>
      <Radix.SubContent
        className="ui-float ui-menu"
        sideOffset={4}
        alignOffset={-4}
        collisionPadding={8}
        data-native-page-overlay=""
      >
        {children}
      </Radix.SubContent>
    </Radix.Portal>
  </Radix.Sub>
)

export const MenuHeading = ({ children }: { children: ReactNode }) => (
  <Radix.Label className="ui-menu-heading">{children}</Radix.Label>
)

export const MenuLine = () => <Radix.Separator className="ui-menu-line" />

const Entry = ({ icon, detail, shortcut, children }: EntryProps) => (
  <>
    {icon}
    <span className="ui-menu-words">
      {children}
      {detail && <small>{detail}</small>}
    </span>
    {shortcut && <KeyCap>{shortcut}</KeyCap>}
  </>
)

const Mark = () => (
  <span className="ui-menu-end">
    <Radix.ItemIndicator>
      <Check />
    </Radix.ItemIndicator>
  </span>
)
