import { X } from 'lucide-react'
import { type FormEvent, useEffect, useRef, useState } from 'react'
import { Button, IconButton, TextField } from '../../ui'
import { CONTRACT_FIELDS, type ContractField, emptyContract, firstMissing } from './contract'
import './hire.css'
import { type HireHost, refusalText } from './hireSteps'

interface MemberTrainingProps {
  onCreate: HireHost['onCreateTeammate']
  /** Switches to a drafted contract. */
  onDescribe(): void
  onClose(): void
}

/** A new member's contract in the person's own words, one question at a time. */
export function MemberTraining({ onCreate, onDescribe, onClose }: MemberTrainingProps) {
  const [contract, setContract] = useState(emptyContract)
  const [answer, setAnswer] = useState('')
  const [isCreating, setCreating] = useState(false)
  const [error, setError] = useState('')
  const next = useRef<HTMLInputElement & HTMLButtonElement>(null)
  const asked = firstMissing(contract)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the focus follows the question
  useEffect(() => next.current?.focus(), [asked])

  function takeAnswer(event: FormEvent): void {
    event.preventDefault()
    if (!asked) return
    setContract({ ...contract, [asked.field]: answer.trim() })
    setAnswer('')
  }

  function askAgain(field: ContractField): void {
    setAnswer(contract[field])
    setContract({ ...contract, [field]: '' })
    setError('')
  }

  async function create(): Promise<void> {
    setCreating(true)
    const { ok, error } = await onCreate(contract)
    setCreating(false)
    if (ok) onClose()
    else setError(refusalText(error))
  }

  return (
    <section className="team-hub-training" aria-label="Train a member" data-team-hub-member-training="true">
      <header className="team-hub-spread">
        <h2>Train a member</h2>
        <IconButton label="Close training" icon={<X />} size="small" onClick={onClose} />
      </header>
      <div>
        {CONTRACT_FIELDS.map(
          ({ field, label }) =>
            contract[field] && (
              <button
                key={field}
                type="button"
                className="team-hub-item"
                title="Change this answer"
                onClick={() => askAgain(field)}
              >
                <span className="team-hub-stack">
                  <small>{label}</small>
                  <span className="team-hub-two-lines">{contract[field]}</span>
                </span>
              </button>
            ),
        )}
      </div>
      {asked && (
        <form onSubmit={takeAnswer}>
          <TextField
            ref={next}
            label={asked.question}
            value={answer}
            data-member-training-input="true"
            onChange={({ target }) => setAnswer(target.value)}
          />
          <Button type="submit" disabled={!answer.trim()} data-member-training-answer="true">
            Next
          </Button>
        </form>
      )}
      {error && (
        <p role="alert" data-tone="danger">
          {error}
        </p>
      )}
      <footer>
        <Button look="quiet" onClick={onDescribe}>
          Draft it for me
        </Button>
        <Button
          ref={asked ? undefined : next}
          look="primary"
          busy={isCreating}
          disabled={Boolean(asked)}
          data-member-training-create="true"
          onClick={create}
        >
          Create room
        </Button>
      </footer>
    </section>
  )
}
