import { Settings2 } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import type { FeedEngineList, FeedNote, FeedResult, FeedSettings } from '../../../lib/feed/view/records'
import { failureLine } from '../../../lib/feed/view/words/statusLines'
import { useEngines, useEnginesState } from '../../engines'
import { Button, Dialog, DialogClose, IconButton, Popover, Spinner } from '../../ui'
import { Problem, TextButton } from '../parts'
import { useFeed, useView } from '../sessionContext'

export function FeedSettingsButton() {
  const { clear } = useFeed()
  const canClear = useView(({ abilities }) => abilities.clear)
  const [shown, setShown] = useState<'settings' | 'clearing' | null>(null)
  return (
    <>
      <Popover
        label="Element settings"
        className="feed-settings"
        align="end"
        open={shown === 'settings'}
        onOpenChange={open => setShown(now => (open ? 'settings' : now === 'settings' ? null : now))}
        trigger={<IconButton label="Element settings" icon={<Settings2 />} />}
      >
        <SettingsPanel />
        {canClear && (
          <footer>
            <Button look="danger" size="small" onClick={() => setShown('clearing')}>
              Clear the feed…
            </Button>
          </footer>
        )}
      </Popover>
      <Dialog
        open={shown === 'clearing'}
        onOpenChange={() => setShown(null)}
        isQuestion
        size="small"
        title="Clear the feed?"
        description="All posts and their comments are deleted. This cannot be undone."
        actions={
          <>
            <DialogClose>
              <Button>Cancel</Button>
            </DialogClose>
            <DialogClose>
              <Button look="danger" onClick={clear}>
                Clear
              </Button>
            </DialogClose>
          </>
        }
      />
    </>
  )
}

interface Known {
  engines: FeedEngineList | null
  settings: FeedSettings | null
  notes: FeedNote[]
}

/** Shows only what the source has confirmed, and reads it all again after each change. */
function SettingsPanel() {
  const { client } = useFeed()
  const { refreshReadiness } = useEngines()
  const modelOptions = useEnginesState(state => state.models)
  const [known, setKnown] = useState<Known>()
  const [error, setError] = useState<string | null>(null)
  const [isSaving, setIsSaving] = useState(false)

  const read = useCallback(async () => {
    const [engines, settings, notes] = await Promise.all([
      client.engines(),
      client.settings(),
      client.notes(),
    ])
    setKnown({
      engines: engines.ok ? engines.data : null,
      settings: settings.ok ? settings.data : null,
      notes: notes.ok ? notes.data : [],
    })
    if (!engines.ok) setError(failureLine(engines.error))
  }, [client])
  useEffect(() => void read(), [read])

  async function save(change: () => Promise<FeedResult<unknown>>): Promise<void> {
    if (isSaving) return
    setIsSaving(true)
    const result = await change()
    setError(result.ok ? null : failureLine(result.error))
    await read()
    setIsSaving(false)
  }

  if (!known) return <Spinner />
  const { engines, settings, notes } = known
  const engine = settings?.defaultEngine ?? engines?.current ?? ''
  const model = settings?.defaultModel ?? ''
  const models =
    settings?.modelEngines?.includes(engine) &&
    Object.entries(modelOptions).find(([id]) => id === engine)?.[1]
  return (
    <div aria-busy={isSaving}>
      {engines && (
        <fieldset>
          <legend>The team thinks with</legend>
          {engines.engines.map(({ id, name, where, ready, reason }) => (
            <label key={id}>
              <input
                type="radio"
                name="engine"
                checked={id === engine}
                disabled={!ready}
                onChange={() => save(() => client.setDefaultEngine(id))}
              />
              {name}
              <small>
                {ready ? (where === 'local' ? 'On this computer' : 'In the cloud') : (reason ?? 'Not ready')}
              </small>
            </label>
          ))}
        </fieldset>
      )}
      {models && (
        <div className="feed-settings-model">
          <select
            aria-label="Model"
            value={model}
            onChange={({ target: { value } }) => save(() => client.setDefaultEngine(engine, value))}
          >
            {!models.some(({ id }) => id === model) && (
              <option value={model}>{model || 'Its usual model'}</option>
            )}
            {models.map(({ id, label }) => (
              <option key={id} value={id}>
                {label}
              </option>
            ))}
          </select>
          <TextButton onClick={refreshReadiness}>Refresh models</TextButton>
        </div>
      )}
      {settings?.everyone !== undefined && (
        <label>
          <input
            type="checkbox"
            checked={settings.everyone}
            onChange={() => save(() => client.setEveryone(!settings.everyone))}
          />
          Use it for every teammate
        </label>
      )}
      <Problem>{error ?? settings?.engineReason}</Problem>
      {notes.length > 0 && (
        <fieldset>
          <legend>What you have taught them</legend>
          {notes.map(({ id, line }) => (
            <p key={id}>
              {line} <TextButton onClick={() => save(() => client.forgetNote(id))}>Forget</TextButton>
            </p>
          ))}
        </fieldset>
      )}
    </div>
  )
}
