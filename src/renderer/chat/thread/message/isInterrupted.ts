import type { Message } from '../../../../types'
import { endsWithStoppedLine, INTERRUPTED_TURN_MARKER } from '../../model'

/** A reload or a quit has cut the reply off. One that the person stopped has such a receipt, too, but its text says so. */
export const isInterrupted = ({ text = '', receipt }: Message): boolean =>
  text.includes(INTERRUPTED_TURN_MARKER) || (receipt?.status === 'interrupted' && !endsWithStoppedLine(text))
