/** The controls that every screen is made of. Look at them in gallery.html. */
export { Button, type ButtonProps } from './Button'
export { Card } from './Card'
export { Dialog, DialogClose, type DialogProps } from './Dialog'
export { Disclosure, type DisclosureProps } from './Disclosure'
export { EmptyState, type EmptyStateProps } from './EmptyState'
export { FindBar, type FindBarProps } from './FindBar'
export { ForScreenReaders } from './ForScreenReaders'
export { IconButton, type IconButtonProps } from './IconButton'
export { KeyCap } from './KeyCap'
export { LoadingScene, type LoadingSceneProps } from './LoadingScene'
export { LossQuestion } from './LossQuestion'
export { fetchViewsAhead, lazyView, ViewLoadError } from './lazyView'
export { WindowedList, type WindowedListProps } from './list/WindowedList'
export {
  Menu,
  MenuChoice,
  MenuChoices,
  MenuHeading,
  MenuItem,
  MenuLine,
  type MenuProps,
  SubMenu,
} from './Menu'
export { MenuAtPoint } from './MenuAtPoint'
export { NameField } from './NameField'
export { Popover, PopoverClose, type PopoverProps } from './Popover'
export { SandboxedHtml } from './SandboxedHtml'
export { SearchList, type SearchListEntry } from './SearchList'
export { SectionLoading } from './SectionLoading'
export { Slot } from './Slot'
export { Spinner } from './Spinner'
export { TextField, type TextFieldProps } from './TextField'
export { Tooltip, TooltipProvider } from './Tooltip'
export { useLeftByKey } from './useLeftByKey'
export { useLocalDay } from './useLocalDay'
export { useMoment } from './useMoment'
export { coversArea, useNativePageCovered } from './useNativePageCovered'
export { startPolling, usePoll } from './usePoll'
export { useStableCallback } from './useStableCallback'
