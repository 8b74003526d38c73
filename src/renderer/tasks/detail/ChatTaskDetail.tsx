import { useEffect, useState } from 'react'
import { useWorkbench } from '../../frame'
import { Button } from '../../ui'
import { readable } from '../model/taskLines'
import { Fact, TaskNotes } from '../parts'
import { loadTaskDetail, type TaskDetailLoad } from './loadTaskDetail'

/** One task as the command-line tool has it. It changes nothing. */
export function ChatTaskDetail({ projectPath, taskId }: { projectPath: string; taskId: string }) {
  const [retries, setRetries] = useState(0)
  return (
    <section className="tasks-detail" aria-label="Task details" data-chat-task-detail={taskId}>
      <Loaded
        key={`${projectPath}:${taskId}:${retries}`}
        projectPath={projectPath}
        taskId={taskId}
        onRetry={() => setRetries(retries + 1)}
      />
    </section>
  )
}

/** Each load has its own, so that a late answer shows nowhere. */
function Loaded({
  projectPath,
  taskId,
  onRetry,
}: {
  projectPath: string
  taskId: string
  onRetry: () => void
}) {
  const { bridge } = useWorkbench()
  const [load, setLoad] = useState<TaskDetailLoad>()
  useEffect(
    () => void loadTaskDetail(bridge, projectPath, taskId).then(setLoad),
    [bridge, projectPath, taskId],
  )

  if (!load) return <p role="status">Loading task…</p>
  if ('error' in load)
    return (
      <>
        <p role="alert" data-state="error">
          {load.error}
        </p>
        <Button onClick={onRetry}>Retry loading</Button>
      </>
    )
  return (
    <>
      <header>
        <h2>{load.title}</h2>
      </header>
      <dl className="tasks-facts">
        <Fact label="Status" value={readable(load.status)} />
        <Fact label="Owner" value={load.owner} />
      </dl>
      <section>
        <h3>Proof</h3>
        <p className="tasks-text">{load.proof}</p>
      </section>
      <section>
        <h3>Recent notes</h3>
        <TaskNotes notes={load.notes} />
      </section>
    </>
  )
}
