import { useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { DEFAULT_MEMBER, HOME_PLAYER } from '../../chat/desks/deskThreads'
import { useWorkbench } from '../../frame'
import { Button, Dialog } from '../../ui'
import type { RosterRow } from '../roster/rosterRows'
import { teamScreenOf } from '../teamScreen'
import { ChoiceField } from './ChoiceField'
import { teammateRemovalOf, type WorkChoice } from './teammateRemoval'

/** The teammate's open tasks, and archiving it. */
export function ArchiveSection({ member, team }: { member: RosterRow; team: readonly RosterRow[] }) {
  const workbench = useWorkbench()
  const { state, dispatch } = teamScreenOf(workbench)
  const removal = teammateRemovalOf(workbench)
  const panel = useStore(state, ({ panel }) => panel)
  const { slug, name } = member
  const others = team.filter(other => ![slug, DEFAULT_MEMBER, HOME_PLAYER].includes(other.slug))
  const [hasAsked, setAsked] = useState(false)
  const [isChoosing, setChoosing] = useState(false)
  const cancel = useRef<HTMLButtonElement>(null)
  const [target, setTarget] = useState(others[0]?.slug)
  // biome-ignore lint/correctness/useExhaustiveDependencies: every retry checks again
  useEffect(() => {
    dispatch({ type: 'refresh' })
    void removal.check(slug)
  }, [dispatch, removal, slug, panel.retryCount])

  const tasks = panel.kind === 'ready' ? panel.tasks : []
  const isBusy = panel.request === 'working'
  const archive = (choice?: WorkChoice) => {
    setAsked(true)
    return removal.archive(member, () => setChoosing(true), choice)
  }
  const taskList = tasks.length > 0 && (
    <ul className="members-open-tasks">
      {tasks.map(({ id, title }) => (
        <li key={id}>{title}</li>
      ))}
    </ul>
  )
  const error = (panel.kind === 'failed' ? panel.message : panel.error) || undefined
  return (
    <section>
      <h3>Active work</h3>
      {panel.kind === 'checking' && <p role="status">Checking…</p>}
      {panel.kind === 'ready' && (taskList || <p>No open tasks.</p>)}
      {/* A mission in work only keeps the teammate from being archived. */}
      {error && !isChoosing && <p role={hasAsked || panel.error ? 'alert' : 'status'}>{error}</p>}
      <div className="members-dashboard-actions">
        {panel.kind === 'failed' && (
          <Button size="small" onClick={() => dispatch({ type: 'retry' })}>
            Try again
          </Button>
        )}
        <Button size="small" busy={isBusy} onClick={() => (tasks.length > 0 ? setChoosing(true) : archive())}>
          Archive {name}
        </Button>
      </div>
      <Dialog
        open={isChoosing}
        onOpenChange={setChoosing}
        firstFocus={cancel}
        title="Choose what happens to their active work"
        description={`${name} still owns these tasks.`}
        actions={
          <>
            <Button ref={cancel} onClick={() => setChoosing(false)}>
              Cancel
            </Button>
            <Button busy={isBusy} onClick={() => archive({ taskAction: 'stop' })}>
              Stop and archive
            </Button>
            {target && (
              <Button
                look="primary"
                busy={isBusy}
                onClick={() => archive({ taskAction: 'reassign', target })}
              >
                Reassign and archive
              </Button>
            )}
          </>
        }
      >
        {taskList}
        {target && (
          <ChoiceField
            label="Reassign to"
            value={target}
            options={others.map(({ slug, name }) => ({ id: slug, label: name }))}
            onChange={setTarget}
          />
        )}
        {error && <p role="alert">{error}</p>}
      </Dialog>
    </section>
  )
}
