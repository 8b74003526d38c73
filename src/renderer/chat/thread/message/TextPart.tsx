import { memo } from 'react'
import { MarkdownText } from '../../markdown'
import { endsWithStoppedLine, stripStoppedAndMarker } from '../../model'
import { readableSoFar } from './liveText'

interface TextPartProps {
  text: string
  /** More of it is coming. */
  live?: boolean
}

export const TextPart = memo(({ text, live = false }: TextPartProps) => {
  const shown = live ? readableSoFar(text) : text
  const isStopped = !live && endsWithStoppedLine(shown)
  const words = isStopped ? stripStoppedAndMarker(shown) : shown
  if (!words.trim() && !isStopped) return null
  return (
    <div data-message-part="text" data-message-text-live={live || undefined}>
      {words && <MarkdownText text={words} />}
      {isStopped && (
        <p className="chat-message-stopped" title="You stopped this reply.">
          [stopped by user]
        </p>
      )}
    </div>
  )
})
