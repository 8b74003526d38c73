import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { HomePlayerStatus } from '../../../types'
import { useWorkbench } from '../../frame'
import { failureLine, NOT_SET_UP, statusLine } from '../../members/homePlayer/homeTexts'
import { Note, Row } from '../../settings'
import { Button, usePoll } from '../../ui'
import { useHomePlayerStatus } from '../homeStatus'
import { LastRun } from './LastRun'
import { lendingsOf } from './lending'
import { NewTask } from './NewTask'

/** For a project that is connected to a business: this computer's status, its last run, and the offered tasks. */
export function DraftingTasks({ projectId, business }: { projectId: string; business: string }) {
  const lending = lendingsOf(useWorkbench())(projectId)
  const { view, listError, action, actionError, drafting } = useStore(lending.state)
  const model = useHomePlayerStatus()
  const { deviceId, current, pendingCreation, tasks = [] } = view ?? {}
  useEffect(() => void lending.refresh(), [lending])
  // Follows a draft that was started in another window, or here before a reload, until it has been delivered.
  usePoll(lending.refresh, /^(running|pending)/.test(current?.state ?? '') ? 3000 : 60_000)

  const shownRun = drafting ? { ...drafting, state: 'running' } : current
  const isReady = model?.state === 'ready'
  const isSettled = !current || current.state === 'review' || current.state === 'released'
  const mayDraft = isReady && isSettled && !pendingCreation && !action

  const unlent = view ? `Not lent to ${business} yet` : listError ? business : 'Checking…'
  const standing = deviceId ? `This computer drafts for ${business}` : unlent

  return (
    <>
      <Row
        dot={deviceId ? 'success' : 'neutral'}
        title={standing}
        detail="Drafts are written here, kept in the project, and sent for review."
        controls={
          view && !deviceId ? (
            <Button disabled={!isReady} busy={action === 'register'} onClick={lending.register}>
              Lend this computer
            </Button>
          ) : (
            (view || listError) && (
              <Button look="quiet" onClick={lending.refresh}>
                Refresh
              </Button>
            )
          )
        }
      />
      {model && !isReady && <ModelSetup model={model} />}
      {shownRun && <LastRun run={shownRun} lending={lending} />}
      {tasks.map(({ taskId, title, description }) =>
        taskId === drafting?.taskId ? null : (
          <Row
            key={taskId}
            title={title}
            detail={<span className="settings-two-lines">{description}</span>}
            controls={
              taskId === current?.taskId ? (
                'Tried here last'
              ) : (
                <Button
                  aria-label={`Draft ${title}`}
                  disabled={!mayDraft}
                  onClick={() => lending.run({ taskId, title })}
                >
                  Draft
                </Button>
              )
            }
          />
        ),
      )}
      {deviceId && tasks.length === 0 && !listError && <Note>No tasks are waiting.</Note>}
      {deviceId && <NewTask lending={lending} />}
      <Note tone="danger" data-pinned="">
        {actionError ?? listError}
      </Note>
    </>
  )
}

function ModelSetup({ model }: { model: HomePlayerStatus }) {
  const { bridge } = useWorkbench()
  const [blocked, setBlocked] = useState<string>()
  const install = () =>
    bridge.installLocalFleetModel().then(
      ({ installBlocked }) => setBlocked(installBlocked),
      () => setBlocked(NOT_SET_UP),
    )
  return (
    <Row
      dot="warning"
      title="Drafts are written by Olni"
      detail={blocked ?? failureLine(model) ?? statusLine(model)}
      controls={model.state === 'unsigned' && <Button onClick={install}>Set up Olni</Button>}
    />
  )
}
