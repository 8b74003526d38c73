import { Cloud, House, Laptop } from 'lucide-react'
import { type FormEvent, useEffect, useId, useReducer, useRef } from 'react'
import { cloudEngineOptions, engineOptions, useEnginesState } from '../../engines'
import { usePlace } from '../../frame'
import { useHomePlayerStatus } from '../../homePlayer/homeStatus'
import { Button, Dialog, TextField } from '../../ui'
import { saveErrorText } from '../../ui/plainErrorText'
import { ChoiceField } from '../dashboard/ChoiceField'
import { HomePlayerCard } from '../homePlayer/HomePlayerCard'
import { firstSetupStep, memberSetupReducer } from './memberSetup'
import './memberSetup.css'
import { useHire } from './useHire'

const PLACES = [
  {
    place: 'computer',
    Icon: Laptop,
    label: 'On this computer',
    detail: 'Works in your files, with an engine that you have installed.',
  },
  {
    place: 'cloud',
    Icon: Cloud,
    label: 'With Nuvro',
    detail: 'Thinks in the cloud. There is nothing to install.',
  },
  {
    place: 'private',
    Icon: House,
    label: 'Private',
    detail: 'Olni answers from a model on this Mac. Nothing leaves it.',
  },
] as const

export function MemberSetupDialog({ onClose }: { onClose: () => void }) {
  const projectId = usePlace(place => place.projectId)
  const [state, dispatch] = useReducer(memberSetupReducer, firstSetupStep)
  const { kind, place, name, error, request } = state
  const { cloud, readiness, defaults } = useEnginesState(engines => engines)
  const hasHomePlayer = useHomePlayerStatus() !== undefined
  const hire = useHire(projectId)
  const form = useId()
  const isGone = useRef(false)
  useEffect(
    () => () => {
      isGone.current = true
    },
    [],
  )
  const engines = place === 'cloud' ? cloudEngineOptions(cloud) : engineOptions(readiness)
  const usable = engines.filter(({ ready }) => ready !== false)
  const engine =
    state.engine || (usable.find(({ id }) => id === defaults.backend) ?? usable[0] ?? engines[0])?.id
  const isNaming = kind === 'setup' && place !== 'private'

  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault()
    if (kind === 'place') return dispatch({ type: 'continue' })
    if (request.kind === 'working' || !name.trim()) return
    const attempt = crypto.randomUUID()
    dispatch({ type: 'begin', attempt })
    await hire(name, engine).then(
      // A dialog that was opened since must stay.
      () => isGone.current || onClose(),
      failure =>
        dispatch({ type: 'failed', attempt, message: saveErrorText(failure, 'Could not create teammate.') }),
    )
    dispatch({ type: 'finished', attempt })
  }

  return (
    <Dialog
      open
      onOpenChange={onClose}
      title="New teammate"
      description={
        kind === 'place'
          ? 'Where should they work?'
          : isNaming && 'A name is enough. You agree on the job in your first chat.'
      }
      actions={
        <>
          {kind === 'setup' && <Button onClick={() => dispatch({ type: 'back' })}>Back</Button>}
          {(kind === 'place' || isNaming) && (
            <Button
              look="primary"
              type="submit"
              form={form}
              disabled={isNaming && !name.trim()}
              busy={request.kind === 'working'}
            >
              {isNaming ? 'Hire' : 'Continue'}
            </Button>
          )}
        </>
      }
    >
      <form id={form} className="members-setup" onSubmit={submit}>
        {kind === 'place' &&
          PLACES.filter(offered => offered.place !== 'private' || hasHomePlayer).map(
            ({ Icon, label, detail, ...own }) => (
              <label key={own.place} className="members-setup-place">
                <Icon />
                <span>
                  <strong>{label}</strong>
                  {detail}
                </span>
                <input
                  type="radio"
                  name="place"
                  checked={own.place === place}
                  onChange={() => dispatch({ type: 'choose', place: own.place })}
                />
              </label>
            ),
          )}
        {isNaming && (
          <>
            <TextField
              autoFocus
              label="Name"
              placeholder="Ada, Inbox keeper…"
              maxLength={60}
              value={name}
              error={error || undefined}
              onChange={({ target }) => dispatch({ type: 'name', value: target.value })}
            />
            <ChoiceField
              label="Engine"
              value={engine}
              options={engines}
              onChange={value => dispatch({ type: 'engine', value })}
            />
          </>
        )}
        {kind === 'setup' && !isNaming && <HomePlayerCard projectId={projectId} onOpened={onClose} />}
      </form>
    </Dialog>
  )
}
