/** A project's home: the orb greets the person and offers the next move. */
import { CornerDownLeft } from 'lucide-react'
import { type PointerEvent, type RefObject, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { Project } from '../../../types'
import { useActiveProject, useWorkbench } from '../../frame'
import { ForScreenReaders } from '../../ui'
import { dovuvuruOf } from '../dovuvuruTurn'
import { LavaOrbGraphic } from '../LavaOrbGraphic'
import { DialogueBox } from './DialogueBox'
import { MoveList } from './MoveList'
import type { Dialogue } from './model/dialogue'
import { createStage, movesOnShow, type Stage } from './model/stage'
import { orbEngineOf } from './OrchestratorPicker'
import { StageDrawer } from './StageDrawer'
import './stage.css'
import './stageDrawer.css'
import { useStageKeys } from './useStageKeys'

export function DovuvuruPreviewView() {
  const project = useActiveProject()
  return <HomeStage key={project?.id} project={project} />
}

function HomeStage({ project }: { project: Project | undefined }) {
  const stage = useStage(project)
  const { dialogue } = stage
  const { floor, orb, input } = useStageKeys(stage)
  const state = useStore(stage.state)
  const { inFlight, awaited, notice, error } = state
  const hasSpoken = useStore(dialogue.state, ({ line }) => line !== undefined)
  const isFolded = useStore(dialogue.state, now => now.isFolded)
  const selected = useStore(dialogue.state, now => now.selected)
  const isWaiting = awaited?.exchangeIndex === state.exchangeIndex
  const working = inFlight.map(({ label }) => label)
  const takeKeys = () => floor.current?.focus()

  const choose: Stage['chooseOrbMove'] = (move, source, index) => {
    stage.chooseOrbMove(move, source, index)
    takeKeys()
  }

  return (
    <section
      ref={floor}
      className="orb-stage"
      aria-label="Dovuvuru"
      tabIndex={-1}
      data-palette="dark"
      data-open={(hasSpoken && !isFolded) || undefined}
      data-working={working.length > 0 || undefined}
      onPointerMove={event => leadGlow(event, orb.current)}
    >
      <ForScreenReaders as="h1">Dovuvuru</ForScreenReaders>
      <span className="orb-stage-path">
        <bdi dir="ltr">{project?.path || project?.name}</bdi>
      </span>
      <button
        ref={orb}
        type="button"
        className="orb-stage-seat"
        aria-label={isFolded ? 'Open the dialogue' : 'Fold the dialogue'}
        onClick={() => {
          dialogue.setFolded(!isFolded)
          if (isFolded) takeKeys()
        }}
      >
        <span>
          <LavaOrbGraphic pointerClassName="orb-stage-glow" />
        </span>
      </button>
      {isFolded && <p className="orb-stage-hint">{notice ?? 'press the orb to talk'}</p>}

      <div className="orb-stage-dialogue" data-compact={isWaiting || undefined} inert={isFolded}>
        <div className="orb-stage-news" role="status">
          {working.length > 0 && (
            <p data-kind="working">
              <span>{working.join(' · ')}</span>
            </p>
          )}
          {notice && (
            <p data-kind="ready">
              <span>{notice}</span>
            </p>
          )}
        </div>
        {error && (
          <p className="orb-stage-error" role="alert">
            {error}
          </p>
        )}
        <DialogueBox
          dialogue={dialogue}
          isWaiting={isWaiting}
          detail={state.mission && 'Nothing is sent until you say so.'}
        />
        <MoveList
          moves={movesOnShow(state)}
          selected={selected}
          inFlight={working}
          onSelect={dialogue.select}
          onChoose={(move, index) => choose(move, 'tap', index)}
        />
        <FreeText
          dialogue={dialogue}
          input={input}
          onSend={() => choose(undefined, 'text')}
          onLeave={takeKeys}
        />
        <StageDrawer project={project} memory={state.memory} />
      </div>
    </section>
  )
}

function useStage(project: Project | undefined): Stage {
  const workbench = useWorkbench()
  const [stage] = useState(() =>
    createStage({
      bridge: workbench.bridge,
      project,
      sendDovuvuruMessage: (prompt, options) =>
        dovuvuruOf(workbench).runDovuvuruTurn(prompt, orbEngineOf(workbench).getState().engine, options),
    }),
  )
  useEffect(() => stage.open(), [stage])
  return stage
}

interface FreeTextProps {
  dialogue: Dialogue
  input: RefObject<HTMLInputElement | null>
  onSend: () => void
  onLeave: () => void
}

function FreeText({ dialogue, input, onSend, onLeave }: FreeTextProps) {
  const text = useStore(dialogue.state, ({ freeText }) => freeText)
  return (
    <form
      className="orb-stage-say"
      onSubmit={event => {
        event.preventDefault()
        onSend()
      }}
    >
      <input
        ref={input}
        value={text}
        placeholder="say it your way"
        aria-label="say it your way"
        onChange={event => dialogue.setFreeText(event.target.value)}
        onKeyDown={({ key }) => key === 'Escape' && onLeave()}
      />
      <button type="submit" aria-label="Send" disabled={!text.trim()}>
        <CornerDownLeft size={14} />
      </button>
    </form>
  )
}

/**
 * Positions on the whole stage map onto the orb. Bypasses React, which would render the stage for each move of the
 * pointer.
 */
function leadGlow({ currentTarget, clientX, clientY }: PointerEvent, orb: HTMLElement | null): void {
  const { left, top, width, height } = currentTarget.getBoundingClientRect()
  orb?.style.setProperty('--pointer-x', String((clientX - left) / width))
  orb?.style.setProperty('--pointer-y', String((clientY - top) / height))
}
