/** The simpler home stage: the orb appears, greets, and offers its moves. A move starts a chat. */
import { type FormEvent, useEffect, useState } from 'react'
import type { OrbContext } from '../../../types'
import { prefersReducedMotion } from '../../feed/parts'
import { useActiveProject, useWorkbench } from '../../frame'
import { ForScreenReaders, TextField, usePoll } from '../../ui'
import { LavaOrbGraphic } from '../LavaOrbGraphic'
import './orbView.css'

const CHARACTERS_PER_SECOND = 35

const orbViewFallbackContext: OrbContext = {
  schema: 'tarquen.orb_context.v1',
  greeting_facts: {},
  beats: ['Tell me the next move.'],
  suggestions: [
    {
      id: 'plan-today',
      label: 'plan today',
      kind: 'plan',
      reason: 'Pick the next move from the project state.',
      side: 'fresh',
      prompt:
        'Look at this project and propose a short plan for today: the one move that matters most, and two backups.',
    },
  ],
}

export function OrbView() {
  const { id = '', path = '' } = useActiveProject() ?? {}
  return <Stage key={id} projectId={id} projectPath={path} />
}

function Stage({ projectId, projectPath }: { projectId: string; projectPath: string }) {
  const { bridge, chats } = useWorkbench()
  const [context, setContext] = useState<OrbContext>()
  /** Undefined until the person presses the orb: its entrance animation places it. */
  const [seat, setSeat] = useState<'settled' | 'expanded'>()
  const [beat, setBeat] = useState(0)
  const [draft, setDraft] = useState('')
  useEffect(() => {
    void bridge
      .getOrbContext(projectPath, projectId)
      .catch(() => null)
      .then(read =>
        setContext(read?.schema === orbViewFallbackContext.schema ? read : orbViewFallbackContext),
      )
  }, [bridge, projectId, projectPath])

  function begin(prompt: string, choice: { label: string; source: 'tap' | 'text'; index?: number }): void {
    // The move goes on even if its line in the notes can't be written.
    bridge.recordOrbChoice({ projectPath, ...choice }).catch(() => {})
    void chats.send(prompt, [], projectId, chats.newChat(projectId))
  }
  function say(event: FormEvent): void {
    event.preventDefault()
    const words = draft.trim()
    if (words) begin(words, { label: words, source: 'text' })
  }

  const isExpanded = seat === 'expanded'
  const isReady = context !== undefined && !isExpanded
  const { beats = [], suggestions = [] } = context ?? {}
  return (
    <section className="orb-view" aria-label="Orb stage">
      <ForScreenReaders as="h1">Orb stage</ForScreenReaders>
      <div className="orb-view-seat" data-seat={seat}>
        <button
          type="button"
          className="orb-view-orb"
          aria-label={isExpanded ? 'Show the moves' : 'Fold the moves away'}
          onClick={() => setSeat(isExpanded ? 'settled' : 'expanded')}
        >
          <LavaOrbGraphic />
        </button>
      </div>
      <div className="orb-view-dialogue" data-ready={isReady || undefined} inert={!isReady}>
        <ol>
          {suggestions.map(({ id, label, reason, side, prompt }, index) => (
            <li key={id}>
              <button
                type="button"
                className="orb-view-move"
                onClick={() => begin(prompt, { label, source: 'tap', index })}
              >
                <span aria-hidden>{index + 1}</span>
                <strong>{label}</strong>
                <span>{side}</span>
                <small>{reason}</small>
              </button>
            </li>
          ))}
        </ol>
        {context && (
          <Line
            key={beat}
            text={beats[beat] ?? ''}
            onAdvance={beat + 1 < beats.length ? () => setBeat(beat + 1) : undefined}
          />
        )}
        <form onSubmit={say}>
          <TextField
            hidesLabel
            label="Say it your way"
            placeholder="Say it your way"
            value={draft}
            onChange={({ target }) => setDraft(target.value)}
          />
        </form>
      </div>
    </section>
  )
}

function Line({ text, onAdvance }: { text: string; onAdvance?: () => void }) {
  const [typed, setTyped] = useState(() => (prefersReducedMotion() ? text.length : 0))
  const isWhole = typed >= text.length
  usePoll(() => setTyped(count => count + 1), isWhole ? 0 : 1000 / CHARACTERS_PER_SECOND)
  return (
    <div className="orb-view-box">
      <small>Orb</small>
      <p>
        {text.slice(0, typed)}
        {/* Gives the box its final height, and screen readers the whole line. */}
        <span className="orb-view-untyped">{text.slice(typed)}</span>
      </p>
      {isWhole && onAdvance && (
        <button type="button" className="orb-view-marker" onClick={onAdvance}>
          <small>more</small> <span aria-hidden>▾</span>
        </button>
      )}
    </div>
  )
}
