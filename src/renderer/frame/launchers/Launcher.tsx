import { Button, type ButtonProps } from '../../ui'
import './launchers.css'

export interface LauncherProps extends Omit<ButtonProps, 'children'> {
  label: string
  /** Its surface is the one in view. */
  active?: boolean
}

/** A button at the right of the top bar. In a narrow window only its icon is left. */
export const Launcher = ({ label, active, ...button }: LauncherProps) => (
  <Button
    look="quiet"
    title={label}
    aria-label={label}
    aria-pressed={active}
    {...button}
    className="frame-launcher"
  >
    {label}
  </Button>
)
