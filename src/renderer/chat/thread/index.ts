/** A chat as it is read: its messages, what can be done with them, and every state in which there are none. */
export { ArtifactBar } from './artifact/ArtifactBar'
export { ArtifactPane } from './artifact/ArtifactPane'
export { type ChipTone, goalChipTone } from './goalChipTone'
export { chatCards, type MessageCard, MessageCardsProvider } from './message/messageCards'
export { default as ThreadChromeActions } from './ThreadChromeActions'
export type { ThreadViewProps } from './ThreadView'
