import { Check, CornerUpLeft, Lightbulb, Lock, Mic, X } from 'lucide-react'
import { memo, type ReactNode, useEffect } from 'react'
import { useStore } from 'zustand'
import type { MindIdea, NightModeStatus } from '../../../types'
import { ambientOf } from '../../ambient/ambientWindow'
import { readAmbientStartPrefs } from '../../ambient/startPrefs'
import { perWindow, usePlace, useWorkbench } from '../../frame'
import { useHomePlayerStatus } from '../../homePlayer/homeStatus'
import { HomePlayerCard } from '../../members/homePlayer/HomePlayerCard'
import { Button, EmptyState, IconButton, SectionLoading, TextField } from '../../ui'
import { Warning } from '../useRequest'
import { MindCard, pictureOf } from './MindCard'
import './mind.css'
import { isAmbientLive } from '../../../lib/ambient/card'
import { createMindScreen, listensPrivately, type MindScreen } from './mindScreen'

const VOTES = [
  { vote: 'keep', label: 'Keep', icon: <Check /> },
  { vote: 'pass', label: 'Pass', icon: <X /> },
] as const

/** Kept per window, so that looking at another view doesn't lose a half-typed idea. */
const mindScreenOf = perWindow(workbench =>
  createMindScreen(workbench.bridge, status => ambientOf(workbench).take(status, true)),
)

export function MindView() {
  const screen = mindScreenOf(useWorkbench())
  const { view, action, error, cards, selectedId, idea, ambient, isSwitching } = useStore(screen.state)
  const selected = cards.find(({ id }) => id === selectedId)
  useEffect(() => screen.open(), [screen])

  return (
    <section className="apps-page apps-mind" aria-label="Mind" data-narrow="" data-mind="">
      <header>
        <h2>Your ideas, drawn by Olni</h2>
        <span className="apps-mind-private">
          <Lock /> Stays on this computer
        </span>
      </header>
      <MissingModel />
      <div className="apps-mind-listening">
        <IconButton
          label="Listen privately"
          size="large"
          icon={<Mic />}
          pressed={listensPrivately(ambient)}
          aria-busy={isSwitching}
          onClick={() => screen.toggleMindListening(readAmbientStartPrefs())}
        />
        <p role="status">{listeningLine(ambient)}</p>
      </div>
      <Prompt onSubmit={screen.addMindIdea}>
        <TextField
          label="New idea"
          placeholder="What if…"
          maxLength={8000}
          value={idea}
          readOnly={action === 'idea'}
          onChange={({ target }) => screen.state.setState({ idea: target.value })}
        />
        <Button
          type="submit"
          look="primary"
          busy={action === 'idea'}
          busyLabel="Picturing…"
          aria-disabled={action !== 'idle'}
        >
          Picture it
        </Button>
      </Prompt>
      <Warning>{error}</Warning>
      {view === 'loading' && <SectionLoading />}
      {view === 'ready' && !selected && !error && (
        <EmptyState icon={<Lightbulb />} title="No ideas yet">
          Say or type one in plain words, and Olni draws it as a card.
        </EmptyState>
      )}
      {selected && <SelectedIdea card={selected} screen={screen} />}
      {cards.length > 1 && (
        <nav className="apps-mind-strip" aria-label="Ideas">
          {cards.toReversed().map(card => (
            <button
              key={card.id}
              type="button"
              aria-current={card === selected}
              onClick={() => screen.state.setState({ selectedId: card.id })}
            >
              <Thumbnail card={card} />
            </button>
          ))}
        </nav>
      )}
    </section>
  )
}

/** Without the model, a card contains only the person's own words. The teammate's card says why, or sets it up. */
function MissingModel() {
  const status = useHomePlayerStatus()
  const projectId = usePlace(place => place.projectId)
  return status && status.state !== 'ready' && <HomePlayerCard projectId={projectId} />
}

function SelectedIdea({ card, screen }: { card: MindIdea; screen: MindScreen }) {
  const { action, cards, votes, chats, question } = useStore(screen.state)
  const lines = chats[card.id] ?? []
  const earlier = cards.filter(({ id }) => card.thinking.links.includes(id))
  return (
    <div className="apps-mind-idea">
      <MindCard card={card} />
      <div className="apps-mind-buttons">
        {VOTES.map(({ vote, label, icon }) => (
          <Button
            key={vote}
            icon={icon}
            aria-pressed={votes[card.id] === vote}
            aria-disabled={action !== 'idle'}
            onClick={() => screen.voteMindCard(vote)}
          >
            {label}
          </Button>
        ))}
      </div>
      {earlier.map(({ id, sentence }) => (
        <button
          key={id}
          type="button"
          className="apps-mind-link"
          onClick={() => screen.state.setState({ selectedId: id })}
        >
          <CornerUpLeft /> Earlier: {sentence}
        </button>
      ))}
      <div className="apps-mind-chat" role="log" aria-label="Chat about this idea">
        {lines.map(({ role, text }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: lines are only ever added
          <p key={index} data-role={role} aria-hidden={action === 'chat' && index === lines.length - 1}>
            <b>{role === 'user' ? 'You' : 'Olni'}</b>
            {text || (action === 'chat' && index === lines.length - 1 ? 'Thinking…' : 'No answer.')}
          </p>
        ))}
      </div>
      <Prompt onSubmit={screen.askMindCard}>
        <TextField
          label="Ask Olni about this idea"
          hidesLabel
          placeholder="Ask Olni about this idea"
          maxLength={4000}
          value={question}
          onChange={({ target }) => screen.state.setState({ question: target.value })}
        />
        <Button type="submit" aria-disabled={action !== 'idle'}>
          Ask
        </Button>
      </Prompt>
    </div>
  )
}

/** Memoized, so that pictures aren't encoded again at every keystroke. */
const Thumbnail = memo(({ card }: { card: MindIdea }) => (
  <>
    <img src={pictureOf(card)} alt="" loading="lazy" />
    <span>{card.sentence}</span>
  </>
))

const Prompt = ({ onSubmit, children }: { onSubmit(): void; children: ReactNode }) => (
  <form
    className="apps-mind-prompt"
    onSubmit={event => {
      event.preventDefault()
      onSubmit()
    }}
  >
    {children}
  </form>
)

function listeningLine(ambient?: NightModeStatus): string {
  if (ambient?.state === 'stopping') return 'Stopping…'
  if (ambient?.state === 'starting') return 'Getting ready to listen…'
  if (listensPrivately(ambient)) return 'Listening privately. Ideas that you say become cards.'
  if (isAmbientLive(ambient))
    return 'Ambient listening is on, and is not private. Press to listen privately instead.'
  return 'Not listening. Press, and think out loud.'
}
