import { GripVertical } from 'lucide-react'
import { type PointerEvent, useEffect, useState } from 'react'
import { isEmptyParagraph, keepingCaret } from '../editing/caret'
import { isFixedBlock } from '../editing/moveBlocks'
import type { Surface } from '../surface'

/** So near an edge of the editor, dragging scrolls. */
const SCROLL_EDGE = 40

interface Drop {
  beside: HTMLElement
  where: 'before' | 'after'
}

/** The handle beside the block under the pointer, by which it is dragged to another place. */
export function BlockGrip({ surface }: { surface: Surface }) {
  const { root } = surface
  const [block, setBlock] = useState<HTMLElement>()
  const [drop, setDrop] = useState<Drop>()

  useEffect(() => {
    const listening = new AbortController()
    const page = root.parentElement!
    const hide = () => setBlock(undefined)
    const follow = ({ clientY, buttons }: MouseEvent) => {
      const under = buttons === 0 && blockAtHeight(root, clientY)
      if (under) setBlock(isFixedBlock(under) || isEmptyParagraph(under) ? undefined : under)
    }
    page.addEventListener('pointermove', follow, listening)
    page.addEventListener('pointerleave', hide, listening)
    root.addEventListener('keydown', hide, listening)
    return () => listening.abort()
  }, [root])

  function drag({ currentTarget, pointerId, clientY }: PointerEvent) {
    if (!currentTarget.hasPointerCapture(pointerId)) return
    const scroller = root.closest('.docs-editor')!
    const { top, bottom } = scroller.getBoundingClientRect()
    scroller.scrollTop +=
      Math.min(0, clientY - top - SCROLL_EDGE) + Math.max(0, clientY - bottom + SCROLL_EDGE)
    const beside = blockAtHeight(root, clientY)
    if (!beside) return
    const { y, height } = beside.getBoundingClientRect()
    const where = clientY < y + height / 2 && !isFixedBlock(beside) ? 'before' : 'after'
    setDrop(beside === block ? undefined : { beside, where })
  }

  function letGo() {
    if (!block?.isConnected || !drop) return
    surface.edit(() => keepingCaret(() => drop.beside[drop.where](block)))
    setBlock(undefined)
    setDrop(undefined)
  }

  if (!block?.isConnected) return null
  const firstLine = Number.parseFloat(getComputedStyle(block).lineHeight)
  return (
    <>
      <span
        className="docs-block-grip"
        style={{ top: block.offsetTop, height: firstLine }}
        title="Drag to move, or press Alt with ↑ or ↓"
        onPointerDown={event => {
          event.preventDefault()
          event.currentTarget.setPointerCapture(event.pointerId)
        }}
        onPointerMove={drag}
        onPointerUp={letGo}
        onPointerCancel={() => setDrop(undefined)}
      >
        <GripVertical />
      </span>
      {drop && (
        <span
          className="docs-block-drop"
          data-where={drop.where}
          style={{ top: drop.beside.offsetTop + (drop.where === 'after' ? drop.beside.offsetHeight : 0) }}
        />
      )}
    </>
  )
}

function blockAtHeight(root: HTMLElement, y: number): HTMLElement | undefined {
  const { left, width } = root.getBoundingClientRect()
  const hit = document.elementsFromPoint(left + width / 2, y).find(each => each.parentElement === root)
  return hit instanceof HTMLElement ? hit : undefined
}
