import type { Message } from '../../../../types'
import { useLocalDay } from '../../../ui'
import { messageTimeLabel } from './messageTime'

export function SentTime({ message }: { message: Partial<Message> }) {
  useLocalDay()
  return <time>{messageTimeLabel(message)}</time>
}
