import type { AppAction, AppMember } from '../../../types'
import { Button } from '../../ui'
import { useScreenHost } from './screenHost'

export function ActionButtons({ actions }: { actions: AppAction[] }) {
  const { onAction, onConnect, onEmail } = useScreenHost()

  /** If an action has several effects, the one that costs nothing wins. */
  function effectOf({ connect, email, prompt, about }: AppAction) {
    if (connect && onConnect) return () => onConnect(connect)
    if (email && onEmail) return () => onEmail(email)
    if (prompt && onAction) return () => onAction(prompt, about)
  }

  return (
    <div className="apps-row">
      {actions.map((action, index) => {
        const effect = effectOf(action)
        return (
          <Button key={index} disabled={!effect} onClick={effect}>
            {action.label}
          </Button>
        )
      })}
    </div>
  )
}

export function Teammates({
  members,
  onAction,
}: {
  members: AppMember[]
  onAction: (prompt: string) => void
}) {
  return (
    <div className="apps-teammates">
      {members.map(({ name, role, accent, prompt }, index) => (
        <button
          key={index}
          type="button"
          className="apps-item"
          title={`Hand off to ${name}`}
          onClick={() => onAction(prompt)}
        >
          <span
            className="apps-initials"
            style={accent ? { color: accent, backgroundColor: `${accent}22` } : undefined}
            aria-hidden
          >
            {initialsOf(name)}
          </span>
          <span className="apps-lines">
            <b>{name}</b>
            {role && <small>{role}</small>}
          </span>
          <span className="apps-hand-off" aria-hidden>
            Hand off →
          </span>
        </button>
      ))}
    </div>
  )
}

const initialsOf = (name: string) =>
  name
    .match(/(?<!\S)\S/gu)
    ?.slice(0, 2)
    .join('')
    .toUpperCase() ?? '·'
