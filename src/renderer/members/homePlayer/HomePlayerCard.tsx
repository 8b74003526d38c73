import { useEffect, useReducer, useState } from 'react'
import type { HomePlayerStatus, LocalModelFit } from '../../../types'
import { HOME_PLAYER } from '../../chat/desks/deskThreads'
import { useWorkbench } from '../../frame'
import { useHomePlayerStatus } from '../../homePlayer/homeStatus'
import { Button, useStableCallback } from '../../ui'
import { plainErrorText } from '../../ui/plainErrorText'
import { teamScreenOf } from '../teamScreen'
import { HomePlayerAvatar } from './HomePlayerAvatar'
import { HOME_PLAYER_NAME, homePlayerSnoozed, homeSetupReducer, snoozeHomePlayer } from './homeSetup'
import { failureLine, NOT_SET_UP, statusLine } from './homeTexts'
import '../offer.css'

/** Whether the person has put off what the card offers, and putting it off. */
export function useSnooze(): [isSnoozed: boolean, snooze: () => void] {
  const [isSnoozed, setSnoozed] = useState(homePlayerSnoozed)
  function snooze(): void {
    snoozeHomePlayer()
    setSnoozed(true)
  }
  return [isSnoozed, snooze]
}

/** In the sidebar, while there is something to set up and the person hasn't put it off, and when that has worked. */
export function HomePlayerOffer({ projectId }: { projectId: string }) {
  const status = useHomePlayerStatus()
  const [isSnoozed, snooze] = useSnooze()
  // How many answers he had given when he was being set up. His next one shows that the person has found him.
  const [answersThen, setAnswersThen] = useState<number>()
  if (status?.stage && answersThen !== status.jobs) setAnswersThen(status.jobs)
  const forget = () => setAnswersThen(undefined)
  const isReady = status?.state === 'ready' && !status.refresh
  const isOffered = (status?.state === 'unsigned' || status?.refresh) && !isSnoozed
  const isNews = isReady && answersThen !== undefined && answersThen === status.jobs
  function putOff(): void {
    forget()
    if (!isReady) snooze()
  }
  return (
    (isOffered || status?.stage || isNews) && (
      <HomePlayerCard projectId={projectId} onNotNow={putOff} onOpened={forget} />
    )
  )
}

interface HomePlayerCardProps {
  projectId: string
  /** If given, the card is an unasked offer, which a Mac that can't run the model doesn't show. */
  onNotNow?: () => void
  /** The person has gone on to Olni's chat. */
  onOpened?: () => void
}

export function HomePlayerCard({ projectId, onNotNow, onOpened }: HomePlayerCardProps) {
  const workbench = useWorkbench()
  const { bridge } = workbench
  const status = useHomePlayerStatus()
  const [setup, dispatch] = useReducer(homeSetupReducer, { kind: 'idle', pending: [] })
  const [fit, setFit] = useState<LocalModelFit>()
  // Setup checks this, too.
  const checkFit = useStableCallback(() => void bridge.getHomePlayerFit().then(setFit, () => {}))
  // biome-ignore lint/correctness/useExhaustiveDependencies: a setup may have failed because the disk ran full
  useEffect(checkFit, [checkFit, status?.failed])
  if (!status) return null

  const { state, stage, done, total, refresh } = status
  const isUsable = state === 'ready' && !refresh
  const misfit = !stage && !isUsable && fit?.reasons?.map(({ message }) => message).join(' ')
  if (onNotNow && !stage && !status.failed && (misfit || !fit)) return null
  const canSetUp = !stage && !misfit && (state === 'unsigned' || refresh)
  const failure = setup.kind === 'failed' ? setup.message : failureLine(status)
  const [model] = fit?.models ?? []

  async function request(send: () => Promise<HomePlayerStatus>): Promise<void> {
    const id = crypto.randomUUID()
    dispatch({ type: 'start', id })
    try {
      const { installBlocked: message } = await send()
      dispatch(message ? { type: 'failed', id, message } : { type: 'end', id })
    } catch (error) {
      dispatch({ type: 'failed', id, message: plainErrorText(error, NOT_SET_UP) })
    }
  }

  function openChat(): void {
    teamScreenOf(workbench).showMember(projectId, HOME_PLAYER)
    onOpened?.()
  }

  return (
    <section className="members-offer" aria-label={HOME_PLAYER_NAME}>
      <header>
        <HomePlayerAvatar size="sm" />
        <strong>{HOME_PLAYER_NAME}</strong>
      </header>
      <p>{misfit || statusLine(status)}</p>
      {canSetUp && !onNotNow && model && (
        <p>{[`${model.name} · ${model.license}`, ...fit!.warnings].join('. ')}</p>
      )}
      {stage && (
        <progress aria-label="Setup" value={stage === 'model' && total ? done : undefined} max={total} />
      )}
      {failure && !misfit && <p role="alert">{failure}</p>}
      <footer>
        {canSetUp && (
          <Button size="small" busy={setup.kind === 'working'} onClick={() => request(bridge.signHomePlayer)}>
            {failure ? 'Try again' : refresh ? 'Update' : 'Set up'}
          </Button>
        )}
        {misfit && state !== 'unsupported' && (
          <Button size="small" onClick={checkFit}>
            Check again
          </Button>
        )}
        {isUsable && (
          <Button size="small" onClick={openChat}>
            Open chat
          </Button>
        )}
        {!stage && onNotNow && (
          <Button size="small" look="quiet" onClick={onNotNow}>
            {isUsable ? 'Close' : 'Not now'}
          </Button>
        )}
        {stage && (
          <Button
            size="small"
            busy={status.cancelling}
            onClick={() => request(bridge.cancelHomePlayerInstall)}
          >
            Cancel
          </Button>
        )}
      </footer>
    </section>
  )
}
