import { Eraser } from 'lucide-react'
import { type CSSProperties, memo, useState } from 'react'
import { pluralize } from '../../../lib/base/text/pluralize'
import { taskDisplayRef, taskDisplayTitle } from '../../../lib/tasks/taskDisplay'
import type { TaskBoardLane } from '../../../types'
import { Button, Dialog, DialogClose, IconButton, WindowedList } from '../../ui'
import { timeAgo } from '../../ui/timeAgo'
import type { TaskBoardItem } from '../model/boardState'
import { humanNeedsForTask, LANE_LABELS, taskMovedAt, taskOwner } from '../model/lanes'
import { plainMoveLine, readable, taskNextMoveLine, withShortIds } from '../model/taskLines'
import { useBoardSession, useBoardState } from './boardContext'

export const LANE_HINTS: Record<TaskBoardLane, string> = {
  capture: 'Raw task',
  plan: 'You approve the plan',
  doing: 'Working toward proof',
  validate: 'You accept it or send it back',
  done: 'Accepted or stopped',
}

interface LaneProps {
  lane: TaskBoardLane
  items: readonly TaskBoardItem[]
  selectedKey: string
  showsProject: boolean
  onSelect: (item: TaskBoardItem) => void
}

const keyOf = ({ key }: TaskBoardItem) => key
const guessHeight = () => 84

export function Lane({ lane, items, selectedKey, showsProject, onSelect }: LaneProps) {
  const label = LANE_LABELS[lane]
  return (
    <section
      className="tasks-lane"
      style={{ '--count': items.length } as CSSProperties}
      data-task-lane-group={lane}
      data-empty={items.length === 0 || undefined}
    >
      <header>
        <h2>{label}</h2>
        <span>{items.length}</span>
        <small title={lane === 'capture' ? 'An idea, as you wrote it down' : undefined}>
          {LANE_HINTS[lane]}
        </small>
        {(lane === 'capture' || lane === 'plan') && items.length > 0 && (
          <ClearLane lane={lane} items={items} />
        )}
      </header>
      {items.length === 0 ? (
        <p>No tasks here.</p>
      ) : (
        <WindowedList
          label={`${label} tasks`}
          items={items}
          idOf={keyOf}
          guessHeight={guessHeight}
          renderRow={item => (
            <TaskRow
              item={item}
              isSelected={item.key === selectedKey}
              showsProject={showsProject}
              onSelect={onSelect}
            />
          )}
        />
      )}
    </section>
  )
}

const TaskRow = memo(function TaskRow({
  item,
  isSelected,
  showsProject,
  onSelect,
}: { item: TaskBoardItem; isSelected: boolean } & Pick<LaneProps, 'showsProject' | 'onSelect'>) {
  const { key, project, task } = item
  const operation = useBoardState(state => state.operations[key])
  const ref = taskDisplayRef(task)
  const movedAt = taskMovedAt(task)
  return (
    <button
      type="button"
      className="tasks-row"
      aria-current={isSelected || undefined}
      onClick={() => onSelect(item)}
    >
      <strong>{withShortIds(taskDisplayTitle(task, 140))}</strong>
      <span
        className="tasks-row-line"
        data-state={operation?.state}
        title={operation ? undefined : plainMoveLine(task)}
      >
        {withShortIds(operation?.text ?? taskNextMoveLine(task))}
      </span>
      <span className="tasks-row-facts">
        <span data-task-ref={ref}>{ref}</span>
        <span className="tasks-row-who">
          {[showsProject && project.name, taskOwner(task)].filter(Boolean).join(' · ')}
        </span>
        {humanNeedsForTask(task).map(need => (
          <span key={need} className="tasks-chip" data-need={need}>
            {readable(need)}
          </span>
        ))}
        {movedAt > 0 && <time>{timeAgo(movedAt)}</time>}
      </span>
    </button>
  )
})

function ClearLane({ lane, items }: Pick<LaneProps, 'lane' | 'items'>) {
  const { actions } = useBoardSession()
  const [isAsking, setAsking] = useState(false)
  /** Fixed for the question: agents may add to the lane. */
  const [asked, setAsked] = useState(items)
  const count = asked.length
  const label = `Clear ${LANE_LABELS[lane]}`
  return (
    <>
      <IconButton
        size="small"
        label={label}
        icon={<Eraser />}
        onClick={() => {
          setAsked(items)
          setAsking(true)
        }}
      />
      <Dialog
        open={isAsking}
        onOpenChange={setAsking}
        isQuestion
        size="small"
        title={`${label}?`}
        description={`This stops ${pluralize(count, 'task')}. Stopped tasks keep their notes and are listed in Review.`}
        actions={
          <>
            <DialogClose>
              <Button>Cancel</Button>
            </DialogClose>
            <DialogClose>
              <Button look="danger" onClick={() => actions.clearTaskLane(lane, asked)}>
                Clear {pluralize(count, 'task')}
              </Button>
            </DialogClose>
          </>
        }
      />
    </>
  )
}
