import type { ComponentProps, MouseEvent } from 'react'

/** At the end of a row. Rows come and go while the list scrolls, so it leaves its tooltip to the browser. */
export const RowButton = ({ title, ...button }: ComponentProps<'button'> & { title: string }) => (
  <button type="button" className="frame-row-button" title={title} aria-label={title} {...button} />
)

/** At the pointer after a right click, and otherwise below what was pressed. */
export function menuPoint(event: MouseEvent | React.KeyboardEvent): { x: number; y: number } {
  event.preventDefault()
  if (event.type === 'contextmenu' && 'clientX' in event) return { x: event.clientX, y: event.clientY }
  const { left, bottom } = event.currentTarget.getBoundingClientRect()
  return { x: left, y: bottom + 4 }
}
