import { useState } from 'react'
import { useStore } from 'zustand'
import { Button, Dialog, TextField } from '../../ui'
import { CONTRACT_FIELDS, firstMissing } from './contract'
import './hire.css'
import { createHireSteps, type HireHost } from './hireSteps'

export function HireDialog({ onClose, ...host }: HireHost & { onClose(): void }) {
  const [steps] = useState(() => createHireSteps(host))
  const { kind, request, error, description, form, catalog } = useStore(steps.state)
  const busy = request === 'working'
  const isDescribing = kind === 'describe'
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title="Hire a teammate"
      description={
        isDescribing
          ? 'Say what they should do. You get a contract to look over.'
          : 'This is what they will go by. Change what you like.'
      }
      actions={
        isDescribing ? (
          <Button
            look="primary"
            busy={busy}
            busyLabel="Drafting…"
            disabled={!description.trim()}
            onClick={steps.draftTeammate}
          >
            Draft the contract
          </Button>
        ) : (
          <>
            <Button disabled={busy} onClick={steps.back}>
              Back
            </Button>
            <Button
              look="primary"
              busy={busy}
              busyLabel="Hiring…"
              disabled={Boolean(firstMissing(form))}
              onClick={steps.createTeammate}
            >
              Hire
            </Button>
          </>
        )
      }
    >
      <div className="team-hub-hire">
        {isDescribing ? (
          <textarea
            aria-label="What this teammate should do"
            placeholder="Watch our competitors and brief me every Monday."
            maxLength={600}
            rows={4}
            value={description}
            onChange={({ target }) => steps.state.setState({ description: target.value })}
          />
        ) : (
          <>
            {CONTRACT_FIELDS.map(({ field, label }) =>
              field === 'name' || field === 'role' ? (
                <TextField
                  key={field}
                  label={label}
                  autoFocus={field === 'name'}
                  value={form[field]}
                  onChange={({ target }) => steps.edit({ [field]: target.value })}
                />
              ) : (
                <label key={field}>
                  {label}
                  <textarea
                    value={form[field]}
                    onChange={({ target }) => steps.edit({ [field]: target.value })}
                  />
                </label>
              ),
            )}
            <Picks
              label="Skills"
              offered={catalog.skills.map(slug => ({ slug, name: slug }))}
              chosen={form.skills}
              onChange={skills => steps.edit({ skills })}
            />
            <Picks
              label="Apps"
              offered={catalog.apps}
              chosen={form.apps}
              onChange={apps => steps.edit({ apps })}
            />
          </>
        )}
        {error && <p role="alert">{error}</p>}
      </div>
    </Dialog>
  )
}

interface PicksProps {
  label: string
  offered: { slug: string; name: string }[]
  chosen?: string[]
  onChange(chosen: string[]): void
}

function Picks({ label, offered, chosen = [], onChange }: PicksProps) {
  if (offered.length === 0) return null
  const toggle = (slug: string) =>
    onChange(chosen.includes(slug) ? chosen.filter(other => other !== slug) : [...chosen, slug])
  return (
    <fieldset>
      <legend>{label}</legend>
      {offered.map(({ slug, name }) => (
        <label key={slug}>
          <input type="checkbox" checked={chosen.includes(slug)} onChange={() => toggle(slug)} />
          {name}
        </label>
      ))}
    </fieldset>
  )
}
