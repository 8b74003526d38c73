import type { Message } from '../../../../types'
import { INTERRUPTED_TURN_MARKER } from '../../model'

/** A reload or a quit has cut it off. */
export const isInterrupted = ({ text, receipt }: Message): boolean =>
  text?.includes(INTERRUPTED_TURN_MARKER) || receipt?.status === 'interrupted'
