import { Check } from 'lucide-react'
import { pluralize } from '../../../../lib/base/text/pluralize'
import type { ChecklistPlan, PlanPhase } from '../../helpers'
import { stepsOf } from './stepsOf'

/** The phase and the step in it, by their places. */
export type StepKey = `${number}.${number}`

interface Steps {
  /** What the person has ticked off or on. It counts more than what the plan says. */
  checked: ReadonlyMap<StepKey, boolean>
  onToggleStep: (step: StepKey, isDone: boolean) => void
}

export function PlanChecklist({ plan, checked, onToggleStep }: Steps & { plan: ChecklistPlan }) {
  const { title, summary, phases } = plan
  const done = phases.flatMap(({ steps }, phase) =>
    steps.filter((step, index) => checked.get(`${phase}.${index}`) ?? step.done),
  )
  return (
    <div className="chat-artifact-body">
      <h3>{title}</h3>
      <p>
        {done.length}/{stepsOf(plan).length} done · {pluralize(phases.length, 'phase')}
      </p>
      {summary.length > 0 && (
        <section className="chat-plan-summary">
          <h4>Summary</h4>
          <ul>
            {summary.map(line => (
              <li key={line}>{line}</li>
            ))}
          </ul>
        </section>
      )}
      {phases.map((phase, index) => (
        <PlanPhaseSteps
          // biome-ignore lint/suspicious/noArrayIndexKey: a plan doesn't change, and two phases may have one title
          key={index}
          phase={phase}
          phaseIdx={index}
          checked={checked}
          onToggleStep={onToggleStep}
        />
      ))}
    </div>
  )
}

const PlanPhaseSteps = ({
  phase,
  phaseIdx,
  checked,
  onToggleStep,
}: Steps & { phase: PlanPhase; phaseIdx: number }) => (
  <section>
    <h4>{phase.title}</h4>
    {phase.steps.map((step, index) => {
      const key: StepKey = `${phaseIdx}.${index}`
      const isDone = checked.get(key) ?? step.done
      return (
        <button
          key={key}
          type="button"
          className="chat-plan-step"
          aria-pressed={isDone}
          onClick={() => onToggleStep(key, isDone)}
        >
          <span>{isDone && <Check />}</span>
          {step.text}
        </button>
      )
    })}
  </section>
)
