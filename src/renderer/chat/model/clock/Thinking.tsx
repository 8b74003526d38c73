import { memo, useState } from 'react'
import { formatElapsed } from '../../../ui/runElapsed'
import './thinking.css'
import { resolveThinkingStart } from './thinkingClock'
import { useTickingNow } from './useTickingNow'

const STILL_WORKING_MS = 60_000
const CELLS = Array.from({ length: 9 }, (_, cell) => cell)

interface ThinkingProps {
  label?: string
  className?: string
  /** What is awaited, such as the reply's id: the count goes on when the indicator is drawn anew for it. */
  startKey?: string
  startedAt?: number
}

/** Stands where an awaited reply will be, and says how long it has taken so far. */
const Thinking = memo((props: ThinkingProps) => <Indicator key={props.startKey} {...props} />)
export default Thinking

function Indicator({ label = 'Thinking', className = '', startKey, startedAt }: ThinkingProps) {
  const [start] = useState(() => resolveThinkingStart(startKey, startedAt))
  const elapsed = useTickingNow(true, start) - start
  return (
    <div className={`chat-thinking ${className}`}>
      <div className="chat-thinking-line">
        <span className="chat-thinking-cells" aria-hidden="true">
          {CELLS.map(cell => (
            <span key={cell} />
          ))}
        </span>
        <span>{label}</span>
        <span className="chat-thinking-time" aria-hidden="true">
          {formatElapsed(elapsed)}
        </span>
      </div>
      {elapsed >= STILL_WORKING_MS && (
        <p className="chat-thinking-note">Still working. You can use Stop to end this response.</p>
      )}
    </div>
  )
}
