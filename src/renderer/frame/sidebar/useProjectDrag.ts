import { type PointerEvent, useState } from 'react'
import { followPointer } from './followPointer'
import { type DropTarget, projectDropTarget } from './projectOrder'

/** A press that moves less is a click. */
const DRAG_BEGINS_PX = 4
const ROW = '[data-project-row-id]'

export interface ProjectDrag {
  projectId: string
  target?: DropTarget
}

/** The drag that is going on, and the handler for presses on the list that begins one. */
export function useProjectDrag(onDrop: (projectId: string, target: DropTarget) => void) {
  const [drag, setDrag] = useState<ProjectDrag>()

  function onPointerDown({
    button,
    target: pressed,
    currentTarget: list,
    clientY: startY,
  }: PointerEvent): void {
    const projectId = (pressed as Element).closest<HTMLElement>(ROW)?.dataset.projectRowId
    if (button !== 0 || !projectId || pressed instanceof HTMLInputElement) return
    let latest: ProjectDrag | undefined
    followPointer(
      ({ clientY, pointerId }) => {
        if (!latest && Math.abs(clientY - startY) < DRAG_BEGINS_PX) return
        // The click that ends the drag then doesn't fold the project.
        list.setPointerCapture(pointerId)
        const rows = Array.from(list.querySelectorAll<HTMLElement>(ROW), row => {
          const { top, bottom } = row.getBoundingClientRect()
          return { id: row.dataset.projectRowId!, top, bottom }
        })
        latest = { projectId, target: projectDropTarget(rows, clientY) }
        setDrag(latest)
      },
      isDropped => {
        setDrag(undefined)
        if (isDropped && latest?.target) onDrop(projectId, latest.target)
      },
    )
  }

  return { drag, onPointerDown }
}
