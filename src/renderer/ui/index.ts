/** The controls that every screen is made of. Look at them in gallery.html. */
export { Button, type ButtonProps } from './Button'
export { Card } from './Card'
export { Dialog, DialogClose, type DialogProps } from './Dialog'
export { EmptyState, type EmptyStateProps } from './EmptyState'
export { IconButton, type IconButtonProps } from './IconButton'
export { KeyCap } from './KeyCap'
export {
  Menu,
  MenuChoice,
  MenuChoices,
  MenuHeading,
  MenuItem,
  MenuLine,
  type MenuProps,
  MenuSwitch,
  SubMenu,
} from './Menu'
export { Popover, PopoverClose, type PopoverProps } from './Popover'
export { ScrollArea, type ScrollAreaProps } from './ScrollArea'
export { Spinner } from './Spinner'
export { TextField, type TextFieldProps } from './TextField'
export { Tooltip, TooltipProvider } from './Tooltip'
