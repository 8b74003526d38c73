import { ChevronDown } from 'lucide-react'
import { Button, type ButtonProps } from '../../ui'
import './pickerButton.css'

export interface PickerButtonProps extends ButtonProps {
  /** Stands behind the label, and gives way where there is little room. */
  detail?: string
}

/** Says what is chosen, and opens the menu of what else there is. */
export const PickerButton = ({ detail, children, ...rest }: PickerButtonProps) => (
  <Button look="quiet" {...rest} className="engines-picker-button">
    {children} {detail && <span>{detail}</span>}
    <ChevronDown />
  </Button>
)
