import { useState } from 'react'
import type { ComputerStep, ToolCall } from '../../../../types'
import { Button, Card } from '../../../ui'
import './computerSteps.css'
import { pluralize } from '../../../../lib/base/text/pluralize'
import { ScreenshotLightbox } from './ScreenshotLightbox'
import { screenshots } from './screenshots'

/** Earlier steps show on demand. */
const MOST_STEPS = 5

interface ComputerStepsCardProps {
  calls: readonly ToolCall[]
  live?: boolean
}

/** What an engine did on the person's own screen. */
export function ComputerStepsCard({ calls, live = false }: ComputerStepsCardProps) {
  const [showsAll, setShowsAll] = useState(false)
  const steps = calls.flatMap(({ id, label, computer }) => (computer ? [{ id, label, step: computer }] : []))
  if (steps.length === 0) return null
  const isRunning = live && steps.some(({ step }) => !step.finished)
  const shown = showsAll ? steps : steps.slice(-MOST_STEPS)
  return (
    <Card className="chat-tool-card" data-computer-steps="true">
      <header>
        <strong>{isRunning ? 'Using your computer' : 'Used your computer'}</strong>
        <span> · {pluralize(steps.length, 'step')}</span>
        {shown.length < steps.length && (
          <Button size="small" look="quiet" aria-expanded={false} onClick={() => setShowsAll(true)}>
            Show all
          </Button>
        )}
      </header>
      <ol className="chat-computer-steps">
        {shown.map(({ id, label, step }, at) => (
          <Step key={id ?? steps.length - shown.length + at} label={label} step={step} live={live} />
        ))}
      </ol>
    </Card>
  )
}

function Step({ label, step, live }: { label: string; step: ComputerStep; live: boolean }) {
  const [isEnlarged, setIsEnlarged] = useState(false)
  const screenshot = step.shotId && screenshots.get(step.shotId)
  const note = noteOf(step, live)
  return (
    <li data-computer-step={step.action} data-state={stateOf(step, live)}>
      <span data-computer-step-label="true" title={label}>
        {label}
      </span>
      {note && <small title={step.error}>{note}</small>}
      {screenshot && (
        <button
          type="button"
          data-computer-shot="true"
          aria-label={`Enlarge screenshot after: ${label}`}
          onClick={() => setIsEnlarged(true)}
        >
          <img src={screenshot} alt="" />
        </button>
      )}
      {screenshot && isEnlarged && (
        <ScreenshotLightbox src={screenshot} label={label} onClose={() => setIsEnlarged(false)} />
      )}
    </li>
  )
}

function stateOf(
  { finished, refused, ok }: ComputerStep,
  live: boolean,
): 'running' | 'attention' | undefined {
  if (!finished && live) return 'running'
  return refused || ok === false || !finished ? 'attention' : undefined
}

function noteOf({ finished, refused, ok, error }: ComputerStep, live: boolean): string {
  if (!finished) return live ? '' : 'Stopped, result unconfirmed'
  if (refused) return ''
  if (error) return `Didn't work: ${error}`
  return ok === false ? "Didn't work" : ''
}
