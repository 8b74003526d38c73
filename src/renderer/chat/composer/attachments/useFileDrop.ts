import { type RefObject, useEffect, useState } from 'react'
import { useStableCallback } from '../../../ui'

/**
 * Takes files that are dropped on an element, or on the area around it that is marked with `data-drop-area`. True while
 * files hang over it.
 */
export function useFileDrop(
  inside: RefObject<HTMLElement | null>,
  onFiles: (files: File[]) => void,
): boolean {
  const [isOver, setOver] = useState(false)
  const take = useStableCallback(onFiles)
  useEffect(() => {
    const area = inside.current?.closest<HTMLElement>('[data-drop-area]') ?? inside.current
    if (!area) return
    const over = (event: DragEvent) => {
      if (!event.dataTransfer?.types.includes('Files')) return
      event.preventDefault()
      event.dataTransfer.dropEffect = 'copy'
      setOver(true)
    }
    const leave = (event: DragEvent) => {
      if (!area.contains(event.relatedTarget as Node | null)) setOver(false)
    }
    const drop = (event: DragEvent) => {
      setOver(false)
      const files = [...(event.dataTransfer?.files ?? [])]
      if (files.length === 0) return
      event.preventDefault()
      take(files)
    }
    // Files that are let go just as they reach another element are refused unless that, too, was welcomed.
    area.addEventListener('dragenter', over)
    area.addEventListener('dragover', over)
    area.addEventListener('dragleave', leave)
    area.addEventListener('drop', drop)
    return () => {
      area.removeEventListener('dragenter', over)
      area.removeEventListener('dragover', over)
      area.removeEventListener('dragleave', leave)
      area.removeEventListener('drop', drop)
    }
  }, [inside, take])
  return isOver
}
