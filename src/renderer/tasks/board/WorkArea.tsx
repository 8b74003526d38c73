import { CalendarClock, MessageSquare, Play, StepForward } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { messageOf } from '../../../lib/base/errors'
import { hasText } from '../../../lib/base/json/fields'
import { taskDisplayRef, taskThreadId } from '../../../lib/tasks/taskDisplay'
import { taskProofLooksMeaningful } from '../../../lib/tasks/taskProof'
import { joinParts } from '../../../lib/teamHub/model/shared/text'
import type { TaskPageContract, TaskProjectionTask } from '../../../types'
import { useChatState } from '../../chat/model'
import { useWorkbench } from '../../frame'
import { Button, TextField } from '../../ui'
import type { TaskBoardItem } from '../model/boardState'
import { LANE_LABELS, taskOwner } from '../model/lanes'
import { mergeTaskPage } from '../model/mergeTaskPage'
import {
  plainMoveLine,
  proofTargetLine,
  readable,
  taskNextMoveLine,
  taskProof,
  taskTrailLine,
  withShortIds,
} from '../model/taskLines'
import { Fact } from '../parts'
import { useBoardSession, useBoardState, useIsBusy } from './boardContext'
import { LANE_HINTS } from './Lane'
import { TaskReview } from './TaskReview'
import { TaskThread } from './TaskThread'
import './workArea.css'

/** Or passing through the list would start many processes. */
const PAGE_DELAY_MS = 150

interface WorkAreaProps {
  item: TaskBoardItem
  /** The task was finished since the person chose it, or moved to a lane out of view. */
  hasLeft: boolean
}

/** The selected task: what comes next, what proves it, and all that can be done with it. */
export function WorkArea({ item, hasLeft }: WorkAreaProps) {
  const { lane, project } = item
  const { actions } = useBoardSession()
  const task = useWholeTask(item)
  const isBusy = useIsBusy(item.key)
  const [typedProof, setTypedProof] = useState('')
  const ref = taskDisplayRef(task)
  const isInReview = lane === 'validate'
  const proof = taskProof(task)
  const handIn = () => actions.completeTaskFromBoard(item, typedProof)

  return (
    <article
      className="tasks-work"
      aria-label={`Task ${ref}`}
      data-task-workbench="true"
      data-morning-review-card={isInReview ? ref : undefined}
    >
      <header>
        <small>
          <span data-task-ref={ref}>{ref}</span> {LANE_HINTS[lane]}
        </small>
        <h2>{withShortIds(task.title)}</h2>
        {hasText(task.objective) && <p>{withShortIds(task.objective)}</p>}
        <small data-task-receipt-summary="true">
          {joinParts([
            readable(task.status),
            taskOwner(task) || 'Unassigned',
            project.name,
            task.tag,
            taskTrailLine(task),
          ])}
        </small>
      </header>

      <dl className="tasks-facts">
        <Fact label="Next" value={taskNextMoveLine(item.task)} />
        <Fact label="In short" value={plainMoveLine(item.task)} />
        {!isInReview && <Fact label="Proof" value={proofTargetLine(task).replace(/^Proof: /, '')} />}
        <Fact label="Lesson" value={task.review?.lesson} />
      </dl>

      {isInReview && !hasLeft && <TaskReview item={item} proof={typedProof.trim() || proof} />}
      {hasLeft ? (
        <Outcome item={item} />
      ) : (
        <Moves
          item={item}
          canContinue={hasText(task.review?.next_task) || hasText(task.lineage?.next_task_suggestion)}
        />
      )}

      {!hasLeft && lane !== 'done' && !(isInReview && taskProofLooksMeaningful(proof)) && (
        <div className="tasks-hand-in">
          <TextField
            label={isInReview ? 'Add your own proof' : 'Already done?'}
            placeholder="A command, a file or a result"
            value={typedProof}
            onChange={({ target }) => setTypedProof(target.value)}
            onKeyDown={({ key }) => key === 'Enter' && !isInReview && handIn()}
          />
          {!isInReview && (
            <Button disabled={isBusy || !typedProof.trim()} onClick={handIn}>
              Move to review
            </Button>
          )}
        </div>
      )}
      <TaskThread item={item} task={task} />
    </article>
  )
}

/** Replaces the buttons, so that a second press does nothing. */
function Outcome({ item: { key, lane } }: { item: TaskBoardItem }) {
  const operation = useBoardState(({ operations }) => operations[key])
  return (
    <p className="tasks-text" role="status" data-state={operation?.state}>
      {joinParts([withShortIds(operation?.text), `Now in ${LANE_LABELS[lane]}`])}
    </p>
  )
}

function Moves({ item, canContinue }: { item: TaskBoardItem; canContinue: boolean }) {
  const { lane } = item
  const { board, actions, policy, showChat, sendToChat } = useBoardSession()
  const automation = useStore(policy, choices => choices.automation)
  const disabled = useIsBusy(item.key)
  const threadId = taskThreadId(item.project.id, item.task.id)
  const isAtWork = useChatState(({ runningThreads }) => runningThreads.has(threadId))
  const { projects, listActions } = useWorkbench()
  const isListed = projects.find(item.project.id) !== undefined
  const isOpen = isListed && lane !== 'validate' && lane !== 'done'
  const inChat = (work: Promise<unknown>) =>
    work.catch(error => board.showError(messageOf(error, 'Could not open the task chat. Try again.')))
  return (
    <div className="tasks-buttons">
      {isOpen && (
        <Button
          look="primary"
          icon={<Play />}
          disabled={disabled || isAtWork}
          title={isAtWork ? 'Its chat is at work' : undefined}
          onClick={() => actions.getItDoneFromBoard(item)}
        >
          Get it done
        </Button>
      )}
      {isOpen && lane !== 'doing' && (
        <Button
          disabled={disabled}
          onClick={() => inChat(sendToChat(item, 'Take this task to its next step.', 'advance'))}
        >
          {automation === 'manual' ? 'Shape in chat' : `Run on ${automation}`}
        </Button>
      )}
      {canContinue && (
        <Button
          icon={<StepForward />}
          disabled={disabled}
          onClick={() => actions.continueTaskFromBoard(item)}
        >
          Continue work
        </Button>
      )}
      <div className="tasks-buttons">
        {isListed ? (
          <Button look="quiet" icon={<MessageSquare />} onClick={() => inChat(showChat(item))}>
            Open chat
          </Button>
        ) : (
          <Button
            title={`Choose ${item.project.path} to work on its tasks in chats`}
            onClick={listActions.addFolder}
          >
            Add this folder
          </Button>
        )}
        {lane !== 'done' && (
          <Button
            look="quiet"
            icon={<CalendarClock />}
            disabled={disabled}
            onClick={() => actions.deferToNextCycle(item)}
          >
            Next cycle
          </Button>
        )}
      </div>
    </div>
  )
}

/** The task with what its page adds. A page of an earlier version adds nothing. */
function useWholeTask({ project: { path: projectPath }, task }: TaskBoardItem): TaskProjectionTask {
  const { bridge } = useWorkbench()
  const { id: taskId, current_version: version } = task
  const [read, setRead] = useState<{ version: number; page?: TaskPageContract | null }>()
  useEffect(() => {
    if (!projectPath) return
    let isWanted = true
    const timer = setTimeout(async () => {
      // The projection alone has enough.
      const answer = await bridge.readTaskPage({ projectPath, taskId }).catch(() => undefined)
      if (isWanted && answer?.ok) setRead({ version, page: answer.page })
    }, PAGE_DELAY_MS)
    return () => {
      isWanted = false
      clearTimeout(timer)
    }
  }, [bridge, projectPath, taskId, version])
  return read?.page && read.version === version ? mergeTaskPage(task, read.page) : task
}
