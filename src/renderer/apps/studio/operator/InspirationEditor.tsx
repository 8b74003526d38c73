import { Button, Disclosure, TextField } from '../../../ui'
import { DEFAULT_PROFILE, type InspirationProfile, profileName, type Trait } from './inspiration'
import { Slider } from './Slider'

export interface InspirationEditorProps {
  profile: InspirationProfile
  onChange: (profile: InspirationProfile) => void
}

export function InspirationEditor({ profile, onChange }: InspirationEditorProps) {
  const change = (changes: Partial<InspirationProfile>) => onChange({ ...profile, ...changes })
  const changeTrait = (id: string, changes: Partial<Trait>) =>
    change({ traits: profile.traits.map(trait => (trait.id === id ? { ...trait, ...changes } : trait)) })

  return (
    <Disclosure heading={`Inspiration: ${profileName(profile)}`}>
      <div className="apps-studio-inspiration">
        <div className="apps-studio-row">
          <TextField
            label="Name"
            value={profile.name}
            onChange={event => change({ name: event.target.value })}
          />
          <TextField
            label="Source notes"
            placeholder="What you were listening to"
            value={profile.sourceNotes}
            onChange={event => change({ sourceNotes: event.target.value })}
          />
        </div>
        {profile.traits.map(({ id, label, description, enabled, weight }) => (
          <div key={id} className="apps-studio-trait">
            <label>
              <input
                type="checkbox"
                checked={enabled}
                onChange={() => changeTrait(id, { enabled: !enabled })}
              />
              {label}
              <small>{description}</small>
            </label>
            <Slider
              label={`Weight of ${label}`}
              value={weight}
              disabled={!enabled}
              onChange={weight => changeTrait(id, { weight })}
            />
          </div>
        ))}
        <div className="apps-studio-row">
          <Button
            size="small"
            onClick={() => change({ traits: profile.traits.map(trait => ({ ...trait, enabled: false })) })}
          >
            Turn all off
          </Button>
          <Button size="small" onClick={() => change({ traits: DEFAULT_PROFILE.traits })}>
            Reset the traits
          </Button>
        </div>
      </div>
    </Disclosure>
  )
}
