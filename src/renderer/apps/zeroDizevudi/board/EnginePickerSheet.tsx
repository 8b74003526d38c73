import { useState } from 'react'
import { nameOf } from '../../../../lib/apps/zeroDizevudi/words'
import type { CampaignRoster, Result } from '../../../../types'
import { Button, Dialog } from '../../../ui'

export interface EnginePickerSheetProps {
  slug: string
  roster?: CampaignRoster
  onPick: (engine: string | null, model: string | null) => Promise<Result>
  onClose: () => void
}

/** First the engine, then one of its models. After a failure, the sheet stays open and shows it. */
export function EnginePickerSheet({ slug, roster, onPick, onClose }: EnginePickerSheetProps) {
  const [engine, setEngine] = useState<CampaignRoster['engines'][number]>()
  const [{ isSaving, error }, setSave] = useState<{ isSaving?: boolean; error?: string }>({})
  const name = nameOf(slug)
  const row = roster?.team.find(row => row.slug === slug)
  const chosen = row?.set ? row : undefined

  async function pick(engineId: string | null, model: string | null): Promise<void> {
    if (isSaving) return
    setSave({ isSaving: true })
    const { ok, error } = await onPick(engineId, model)
    if (ok) onClose()
    else setSave({ error })
  }

  const option = (label: string, isCurrent: boolean, onClick: () => void, sub?: string) => (
    <button key={label} type="button" className="apps-zero-choice" aria-pressed={isCurrent} onClick={onClick}>
      {isCurrent && '▶ '}
      {label}
      {sub && <small>{sub}</small>}
    </button>
  )

  const options = engine
    ? [
        option(`${engine.label}’s default model`, false, () => pick(engine.id, null)),
        engine.models.map(model =>
          option(model, row?.engine === engine.id && row.model === model, () => pick(engine.id, model)),
        ),
      ]
    : [
        option(
          'Default',
          !chosen,
          () => pick(null, null),
          `The roster’s pick for ${row?.job ?? 'this'} work`,
        ),
        roster?.engines.map(offered =>
          option(
            offered.label,
            chosen?.engine === offered.id,
            () => (offered.models.length > 0 ? setEngine(offered) : pick(offered.id, null)),
            offered.models.slice(0, 3).join(', '),
          ),
        ),
      ]

  return (
    <Dialog
      open
      onOpenChange={onClose}
      size="small"
      label={`Engine for ${name}`}
      title={engine ? `${name} · ${engine.label}: pick a model` : `${name} · pick an engine`}
      actions={
        <Button onClick={engine ? () => setEngine(undefined) : onClose}>
          {engine ? '← Engines' : 'Close'}
        </Button>
      }
    >
      <div className="apps-zero-options" aria-busy={isSaving}>
        {options}
        {error && (
          <p className="apps-zero-error" role="alert">
            {error}
          </p>
        )}
      </div>
    </Dialog>
  )
}
