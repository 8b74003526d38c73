import { ChevronDown } from 'lucide-react'
import { useStore } from 'zustand'
import type { Dialogue } from './model/dialogue'
import { TypedLine } from './TypedLine'

/** Pressing anywhere on the box shows the next line. */
export function DialogueBox({
  dialogue,
  detail,
  isWaiting,
}: {
  dialogue: Dialogue
  detail?: string
  isWaiting: boolean
}) {
  const line = useStore(dialogue.state, state => state.line)
  const isTyping = useStore(dialogue.state, state => state.isTyping)
  const linesLeft = useStore(dialogue.state, state => state.queue.length)
  return (
    // biome-ignore lint/a11y: the keyboard has Space and Enter for it, and the marker is a button
    <div className="orb-stage-box" onClick={dialogue.advance}>
      <span className="orb-stage-speaker">dovuvuru</span>
      <div aria-live="polite">
        {line && (
          <TypedLine key={line.number} text={line.text} isTyping={isTyping} onTyped={dialogue.finishLine} />
        )}
      </div>
      {detail && <p className="orb-stage-detail">{detail}</p>}
      {(linesLeft > 0 || isWaiting) && (
        <button
          type="button"
          className="orb-stage-marker"
          aria-label={linesLeft > 0 ? `Next line: space · ${linesLeft} more` : 'Next line'}
          data-waiting={isWaiting || undefined}
          disabled={linesLeft === 0}
          onMouseDown={event => event.preventDefault()}
        >
          {linesLeft > 0 && <span>space · {linesLeft} more</span>}
          <ChevronDown size={16} />
        </button>
      )}
    </div>
  )
}
