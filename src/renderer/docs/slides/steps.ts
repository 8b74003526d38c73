/** A slide that is taller than the screen is scrolled through before the next one comes. */

const TOLERANCE_PX = 2

export type Direction = 'forward' | 'back'

export function decideStep(
  direction: Direction,
  { scrollTop, scrollHeight, clientHeight }: Pick<Element, 'scrollTop' | 'scrollHeight' | 'clientHeight'>,
): 'scroll-down' | 'next' | 'scroll-up' | 'prev' {
  if (direction === 'back') return scrollTop > TOLERANCE_PX ? 'scroll-up' : 'prev'
  return scrollHeight - clientHeight - scrollTop > TOLERANCE_PX ? 'scroll-down' : 'next'
}

/** Less than a screen, so that the last lines read are still there. */
export const pageStep = (visibleHeight: number): number => Math.max(1, Math.round(visibleHeight * 0.85))
