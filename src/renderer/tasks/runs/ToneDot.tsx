import './runs.css'

export type Tone = 'success' | 'warning' | 'working' | 'accent' | 'muted'

/** A state as a colour. With a label it names the state itself; without one, the words beside it do. */
export const ToneDot = ({ tone, label }: { tone: Tone; label?: string }) => (
  <span
    className="tasks-dot"
    data-tone={tone}
    {...(label ? { role: 'img', 'aria-label': label, title: label } : { 'aria-hidden': true })}
  />
)
