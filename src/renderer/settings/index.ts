/** What the blocks of the settings are made of. An area adds one with `settingsBlock` in its contribution. */
export { Badge, Command, Group, Note, Row, type Tone } from './blocks'
export { SegmentedChoice, Select, Switch } from './controls'
export * from './requests'
export { thrownText } from './thrownText'
export { useCopy } from './useCopy'
export { useRequestView, useStatusActions } from './useRequests'
