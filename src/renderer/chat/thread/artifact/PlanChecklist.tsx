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
    steps.filter((step, place) => checked.get(`${phase}.${place}`) ?? step.done),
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
      {phases.map((phase, place) => (
        <PlanPhaseSteps
          // biome-ignore lint/suspicious/noArrayIndexKey: a plan doesn't change, and two phases may have one title
          key={place}
          phase={phase}
          phaseIdx={place}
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
    {phase.steps.map((step, place) => {
      const key: StepKey = `${phaseIdx}.${place}`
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
