import { setAmbientInChat, useAmbientInChat } from '../../ambient/ambientInChat'
import './ambient.css'

export function AmbientModeScreen() {
  const isShown = useAmbientInChat()
  return (
    <section className="apps-page" aria-label="Ambient mode" data-narrow="" data-ambient-experiment="">
      <label className="apps-card apps-setting">
        <span className="apps-lines">
          <b>Show in chat</b>
          <small>
            Adds a listening button, a dot between sound waves, below the message field of every chat, beside
            the engine. Nothing is heard until you press it.
          </small>
        </span>
        <button
          type="button"
          role="switch"
          aria-label="Show Ambient mode in chat"
          aria-checked={isShown}
          data-ambient-in-chat-toggle=""
          onClick={() => setAmbientInChat(!isShown)}
        />
      </label>
    </section>
  )
}
