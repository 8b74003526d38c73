import './runs.css'

export type Tone = 'success' | 'warning' | 'working' | 'accent' | 'muted'

/** A state as a colour. Without a label, the words beside it have to name the state. */
export const ToneDot = ({ tone, label }: { tone: Tone; label?: string }) => (
  <span
    className="tasks-dot"
    data-tone={tone}
    {...(label ? { role: 'img', 'aria-label': label, title: label } : { 'aria-hidden': true })}
  />
)
