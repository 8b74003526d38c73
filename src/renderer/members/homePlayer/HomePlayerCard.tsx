import { useEffect, useReducer, useState } from 'react'
import type { HomePlayerStatus } from '../../../types'
import { HOME_PLAYER } from '../../chat/desks/deskThreads'
import { useWorkbench } from '../../frame'
import { teamPanelOf } from '../../teamHub/state/teamPanel'
import { Button } from '../../ui'
import { plainErrorText } from '../../ui/plainErrorText'
import { teamScreenOf } from '../teamScreen'
import { HomePlayerAvatar } from './HomePlayerAvatar'
import { HOME_PLAYER_NAME, homePlayerSnoozed, homeSetupReducer, snoozeHomePlayer } from './homeSetup'
import { useHomePlayerStatus } from './useHomePlayerStatus'

const NOT_SET_UP = `${HOME_PLAYER_NAME} could not be set up. Try again.`

/** In the sidebar, while there is something to set up and the person hasn't put it off. */
export function HomePlayerOffer({ projectId }: { projectId: string }) {
  const status = useHomePlayerStatus()
  const [isSnoozed, setSnoozed] = useState(homePlayerSnoozed)
  const isOffered = status?.state === 'unsigned' && !status.installBlocked && !isSnoozed
  function putOff(): void {
    snoozeHomePlayer()
    setSnoozed(true)
  }
  return (
    (isOffered || status?.state === 'downloading') && (
      <HomePlayerCard projectId={projectId} onNotNow={putOff} />
    )
  )
}

export function HomePlayerCard({ projectId, onNotNow }: { projectId: string; onNotNow?: () => void }) {
  const workbench = useWorkbench()
  const { bridge } = workbench
  const status = useHomePlayerStatus()
  const [setup, dispatch] = useReducer(homeSetupReducer, { kind: 'idle', pending: [] })
  const [misfit, setMisfit] = useState<string>()
  useEffect(() => {
    // Setting up checks again.
    bridge.getHomePlayerFit().then(
      fit => setMisfit(fit.compatible ? undefined : fit.reasons?.[0]?.message),
      () => {},
    )
  }, [bridge])
  if (!status) return null
  const { state, done, total, installBlocked = misfit } = status

  async function request(send: () => Promise<HomePlayerStatus>): Promise<void> {
    const id = crypto.randomUUID()
    dispatch({ type: 'start', id })
    try {
      if ((await send()).failed) throw new Error(NOT_SET_UP)
      dispatch({ type: 'end', id })
      await teamPanelOf(workbench).reloadProjectTeam(projectId)
    } catch (error) {
      dispatch({ type: 'failed', id, message: plainErrorText(error, NOT_SET_UP) })
    }
  }

  const lines = {
    unsigned:
      installBlocked ??
      'A private teammate who answers from a model on this Mac. Setting up downloads it once.',
    downloading: status.cancelling ? 'Stopping…' : 'Setting up. You can keep working.',
    ready: 'Ready. Nothing you say leaves this Mac.',
    unsupported: installBlocked ?? 'This computer cannot run the model.',
  }
  return (
    <section className="members-offer" aria-label={HOME_PLAYER_NAME}>
      <header>
        <HomePlayerAvatar size="sm" />
        <strong>{HOME_PLAYER_NAME}</strong>
      </header>
      <p>{lines[state]}</p>
      {state === 'downloading' && (
        <progress aria-label="Download" value={total ? done : undefined} max={total} />
      )}
      {setup.kind === 'failed' && <p role="alert">{setup.message}</p>}
      <footer>
        {state === 'unsigned' && !installBlocked && (
          <Button size="small" busy={setup.kind === 'working'} onClick={() => request(bridge.signHomePlayer)}>
            Set up
          </Button>
        )}
        {state === 'unsigned' && onNotNow && (
          <Button size="small" look="quiet" onClick={onNotNow}>
            Not now
          </Button>
        )}
        {state === 'downloading' && (
          <Button
            size="small"
            busy={status.cancelling}
            onClick={() => request(bridge.cancelHomePlayerInstall)}
          >
            Cancel
          </Button>
        )}
        {state === 'ready' && (
          <Button size="small" onClick={() => teamScreenOf(workbench).showMember(projectId, HOME_PLAYER)}>
            Open chat
          </Button>
        )}
      </footer>
    </section>
  )
}
