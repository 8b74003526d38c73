import { useEffect, useState } from 'react'
import { clockTime } from '../../../lib/base/text/timeTexts'
import { Button } from '../Button'
import { formatElapsed } from '../runElapsed'
import { CardFrame, type FrameProps } from './CardFrame'
import { Facts } from './Facts'
import { StateDot } from './Status'

export interface LongWaitProps extends FrameProps {
  /** What is being done, one after the other. The last one stays. */
  verbs?: string[]
  body?: string
  stoppedBody?: string
  /** Seconds that have passed already. */
  elapsed?: number
  openingStep?: number
  /** Milliseconds from verb to verb. */
  stepDuration?: number
  startedAt?: string
  stopLabel?: string
  resumeLabel?: string
  onStop?: (elapsed: number) => void
}

export function LongWait({
  verbs = ['Working'],
  body,
  stoppedBody,
  elapsed = 0,
  openingStep = 0,
  stepDuration = 2500,
  startedAt,
  stopLabel = 'Stop',
  resumeLabel = 'Start again',
  onStop,
  ...frame
}: LongWaitProps) {
  const lastStep = verbs.length - 1
  const [isRunning, setIsRunning] = useState(true)
  const [seconds, setSeconds] = useState(elapsed)
  const [step, setStep] = useState(Math.min(openingStep, lastStep))
  const [start, setStart] = useState(startedAt)

  useEffect(() => {
    if (!isRunning) return
    const clock = setInterval(() => setSeconds(before => before + 1), 1000)
    return () => clearInterval(clock)
  }, [isRunning])
  useEffect(() => {
    if (!isRunning || step >= lastStep) return
    const next = setTimeout(() => setStep(step + 1), stepDuration)
    return () => clearTimeout(next)
  }, [isRunning, step, lastStep, stepDuration])

  function stop() {
    setIsRunning(false)
    onStop?.(seconds)
  }
  function resume() {
    setSeconds(0)
    setStep(0)
    setStart(clockTime())
    setIsRunning(true)
  }

  const time = formatElapsed(seconds * 1000)
  return (
    <CardFrame {...frame}>
      <h3 className="ui-kit-title">
        <StateDot state={isRunning ? 'working' : 'stopped'} />
        <span role="status">{isRunning ? verbs[step] : `Stopped after ${time}.`}</span>
      </h3>
      <p>{isRunning ? body : stoppedBody}</p>
      <Facts
        facts={[
          { label: isRunning ? 'Elapsed' : 'Ran for', value: time },
          { label: 'Step', value: `${step + 1} of ${verbs.length}` },
          start && { label: 'Started', value: start },
        ]}
      />
      <footer className="ui-kit-footer">
        <Button onClick={isRunning ? stop : resume}>{isRunning ? stopLabel : resumeLabel}</Button>
      </footer>
    </CardFrame>
  )
}
