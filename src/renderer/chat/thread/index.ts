/** A chat as it is read: its messages, what can be done with them, and every state in which there are none. */
export { ThreadView, type ThreadViewProps } from './ThreadView'
