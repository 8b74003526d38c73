import { Check, Target } from 'lucide-react'
import type { Message } from '../../../types'
import { Spinner } from '../../ui'
import './runSteps.css'

/** Under a run's message: what it is after, and its latest actions in the order in which they came. */
export function RunSteps({ message: { meta, pending, text } }: { message: Message }) {
  const { goal, tools = [], toolCount = 0, thinking } = meta?.memberWorkCard ?? {}
  const steps = tools.toReversed()
  const earlier = toolCount - steps.length
  const thought = pending && thinking !== text && thinking
  if (!goal && steps.length === 0 && !thought) return null
  return (
    <ul className="members-run-steps" aria-label="Steps of this run">
      {goal && (
        <li data-goal="">
          <Target />
          <span>{goal}</span>
        </li>
      )}
      {earlier > 0 && <li data-aside="">{earlier} earlier</li>}
      {steps.map((step, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: with the earlier ones it counts the steps of the run
        <li key={earlier + index}>
          {pending && index === steps.length - 1 ? <Spinner /> : <Check />}
          <span title={step}>{step}</span>
        </li>
      ))}
      {thought && <li data-aside="">{thought}</li>}
    </ul>
  )
}
