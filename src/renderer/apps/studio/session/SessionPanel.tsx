import { useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../../ui'
import type { StudioMember } from '../askStudio'
import { MessageLine } from '../MessageLine'
import { createLiveSet, firstClipOf, pendingTakesOf } from './liveSet'

export function SessionPanel({ studio }: { studio: StudioMember }) {
  const [{ state, run }] = useState(() => createLiveSet(studio))
  const set = useStore(state)
  const { inspected, trackName, slot, isBusy } = set
  const tracks = inspected?.tracks ?? []
  const trackOf = (wanted: string) => tracks.find(({ name }) => name === wanted)
  const clips = trackOf(trackName)?.clips ?? []

  const action = (label: string, op: string, fields: object = { trackName, slot }) => (
    <Button busy={isBusy} onClick={() => run({ op, ...fields })}>
      {label}
    </Button>
  )

  return (
    <section className="apps-studio-card" aria-label="Session">
      <header className="apps-studio-row">
        <div data-gap="">
          <h3>Your set</h3>
          <small>Try a change on a copy of a clip, then keep or discard the take.</small>
        </div>
        {action(inspected ? 'Read again' : 'Read the open set', 'inspect', {})}
      </header>
      {tracks.length > 0 && (
        <div className="apps-studio-row">
          <select
            aria-label="Track"
            disabled={isBusy}
            value={trackName}
            onChange={event => state.setState(firstClipOf(trackOf(event.target.value)))}
          >
            {[...new Set(tracks.map(({ name }) => name))].map(name => (
              <option key={name}>{name}</option>
            ))}
          </select>
          {clips.length > 0 && (
            <>
              <select
                aria-label="Clip"
                disabled={isBusy}
                value={slot}
                onChange={event => state.setState({ slot: Number(event.target.value) })}
              >
                {clips.map(clip => (
                  <option key={clip.slot} value={clip.slot}>
                    {clip.slot + 1} · {clip.name}
                  </option>
                ))}
              </select>
              {action('Audition', 'audition')}
              {action('Make a variation', 'variation')}
            </>
          )}
          {inspected?.sounds?.map(({ id, name, description, available }) => (
            <Button
              key={id}
              title={description}
              disabled={!available}
              busy={isBusy}
              onClick={() => run({ op: 'load', soundId: id, trackName })}
            >
              Load {name}
            </Button>
          ))}
        </div>
      )}
      {pendingTakesOf(set).map(({ id, label }) => (
        <div key={id} className="apps-studio-row apps-studio-take">
          <span data-gap="">{label}</span>
          {action('Keep', 'keep', { takeId: id })}
          {action('Discard', 'discard', { takeId: id })}
        </div>
      ))}
      <MessageLine message={set.message} isError={set.isError} />
    </section>
  )
}
