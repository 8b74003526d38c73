import { listOf, textOf } from '../../../lib/base/json/fields'
import { taskThreadId } from '../../../lib/tasks/taskDisplay'
import { joinParts } from '../../../lib/teamHub/model/shared/text'
import type { TaskProjectionTask } from '../../../types'
import { useMessages } from '../../chat/model'
import type { TaskBoardItem } from '../model/boardState'
import { parseTaskStageUpdate, type TaskStageUpdate } from '../model/stageUpdate'
import { readable } from '../model/taskLines'
import { Fact, TaskNotes } from '../parts'

const NOTES_SHOWN = 4

/** The agent's latest word on the task's stage, and the end of its trail. */
export function TaskThread({ item, task }: { item: TaskBoardItem; task: TaskProjectionTask }) {
  const replies = useMessages(taskThreadId(item.project.id, task.id))?.filter(
    ({ role }) => role === 'assistant',
  )
  const notes = listOf(task.messages)
  const update = [...notes.map(({ content }) => content), ...listOf(replies).map(({ text }) => text)]
    .map(text => parseTaskStageUpdate(textOf(text)))
    .findLast(Boolean)
  return (
    <>
      {update && <StageUpdate {...update} />}
      <section data-task-thread-preview="true">
        <h3>Thread</h3>
        <TaskNotes notes={notes.slice(-NOTES_SHOWN)} isClamped />
      </section>
    </>
  )
}

const StageUpdate = (update: TaskStageUpdate) => (
  <section>
    <h3>Latest update</h3>
    <dl className="tasks-facts">
      <Fact
        label="Stage"
        value={joinParts([
          readable(update.stage),
          update.confidence !== null && `${Math.round(update.confidence * 100)}% sure`,
        ])}
      />
      <Fact label="Summary" value={update.summary} />
      <Fact label="Owner" value={update.owner} />
      <Fact label="Goal" value={update.goal} />
      <Fact label="Done when" value={update.exit} />
      <Fact label="Needs" value={update.proofNeeded} />
      <Fact label="First move" value={update.firstMove || update.nextButton} />
      <Fact label="Blocker" value={update.blocker} />
      <Fact label="Artifact" value={update.artifact} />
    </dl>
  </section>
)
