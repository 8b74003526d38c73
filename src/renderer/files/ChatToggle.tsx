import { Maximize2, Minimize2 } from 'lucide-react'
import { useState } from 'react'
import { pluralize } from '../../lib/base/text/pluralize'
import { useChatState } from '../chat/model'
import { shortcut, usePlace } from '../frame'
import { Button, IconButton } from '../ui'

export const CHAT_TOGGLE_KEY = '\\'

export function ChatToggle({ hidden, onToggle }: { hidden: boolean; onToggle: () => void }) {
  const label = hidden ? 'Show chat' : 'Hide chat'
  return (
    <>
      {hidden && <HiddenChatSignal onShow={onToggle} />}
      <IconButton
        size="small"
        label={label}
        title={`${label}  ${shortcut(CHAT_TOGGLE_KEY)}`}
        icon={hidden ? <Minimize2 /> : <Maximize2 />}
        pressed={hidden}
        data-chat-toggle={hidden ? 'hidden' : 'shown'}
        onClick={onToggle}
      />
    </>
  )
}

/** What has gone on in the chat since it was hidden. */
function HiddenChatSignal({ onShow }: { onShow: () => void }) {
  const threadId = usePlace(place => place.threadId)
  const working = useChatState(state => state.runningThreads.has(threadId))
  const [{ replies, wasWorking }, setSeen] = useState({ replies: 0, wasWorking: working })
  if (working !== wasWorking) setSeen({ replies: working ? replies : replies + 1, wasWorking: working })
  if (!working && replies === 0) return null
  return (
    <Button
      size="small"
      look="quiet"
      title="Show chat"
      icon={<i className="files-signal" />}
      data-chat-hidden-signal={replies > 0 ? 'reply' : 'working'}
      onClick={onShow}
    >
      {replies === 0 ? 'Working' : pluralize(replies, 'reply', 'replies')}
    </Button>
  )
}
