import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../ui'
import { Portrait } from './Portrait'
import { type OfVisit, Problem } from './parts'

export function TalkDialogue({ visit: { talk }, onClose }: OfVisit & { onClose(): void }) {
  const { member, transcripts, line, inFlight, error } = useStore(talk.state)
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => void (member && field.current?.focus()), [member])
  if (!member) return null
  const turns = transcripts.get(member.slug) ?? []
  return (
    <section
      className="world-card world-foot world-talk"
      aria-label={`Talk with ${member.name}`}
      onKeyDown={({ key }) => key === 'Escape' && onClose()}
    >
      <header className="world-line">
        <Portrait slug={member.slug} />
        <h2>
          {member.name} <small>{member.role}</small>
        </h2>
        <Button size="small" onClick={onClose}>
          Close
        </Button>
      </header>
      <div className="world-transcript" role="log">
        <div>
          {turns.length === 0 && (
            <p className="world-note">
              {member.name} looks up. This is only talk: for work, open their chat.
            </p>
          )}
          {turns.map(({ role, text }, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: turns are only ever appended
            <p key={at} data-role={role}>
              {text}
            </p>
          ))}
          {inFlight && (
            // Screen readers get the reply once it is complete.
            <p data-role="assistant" aria-hidden="true">
              {inFlight.text || '…'}
            </p>
          )}
        </div>
      </div>
      <Problem text={error} />
      <form
        className="world-line"
        onSubmit={event => {
          event.preventDefault()
          void talk.sendTalkMessage()
        }}
      >
        <input
          ref={field}
          className="world-field"
          aria-label="Your line"
          placeholder={`Say something to ${member.name}`}
          maxLength={4000}
          value={line}
          onChange={({ target }) => talk.type(target.value)}
        />
        {inFlight && <Button onClick={() => talk.stop()}>Stop</Button>}
        <Button type="submit" look="primary" disabled={!line.trim() || !!inFlight}>
          Say
        </Button>
      </form>
    </section>
  )
}
