/**
 * Holds the card that is being read in its place while the list around it changes. The browser's own anchoring won't do:
 * it gives up at the very top, and at the end of a list that gets shorter.
 */

export interface ScrollElements {
  scroller: HTMLElement
  list: HTMLElement
  /** Empty room under the list. */
  spacer: HTMLElement
}

export interface ScrollCapture {
  anchor: { id: string; screenTop: number } | null
  top: number
  /** Where the scroller begins in the window. It moves when the head above it grows. */
  edge: number
  /** Where the cards begin in the scroller: under the field for a post, which a business computer offers late. */
  lead: number
}

/** Call it after every change, with its previous answer. */
export function anchorScroll(
  elements: ScrollElements,
  before: ScrollCapture | null,
  readingId: string | null,
): ScrollCapture {
  const { scroller, list, spacer } = elements
  const content = spacer.offsetTop
  const makeRoom = (top: number) => {
    const height = `${top > 0 ? Math.max(0, Math.ceil(top + scroller.clientHeight - content)) : 0}px`
    if (spacer.style.height !== height) spacer.style.height = height
  }
  const card = before?.anchor && cardElement(scroller, before.anchor.id)
  if (card && before.anchor) {
    const { scrollTop, scrollHeight, clientHeight } = scroller
    const wasPulledUp = scrollTop < before.top - 0.5 && scrollHeight - clientHeight - scrollTop <= 1
    // At the top, unless a card is being read, new content pushes the cards down.
    const givesWay = before.top === 0 && before.anchor.id !== readingId
    const pushed = givesWay
      ? before.lead - list.offsetTop
      : scroller.getBoundingClientRect().top - before.edge
    const shift = screenTopOf(card, scroller) + scrollTop + pushed - (before.anchor.screenTop + before.top)
    const top = Math.max(0, (wasPulledUp ? before.top : scrollTop) + shift)
    if (Math.abs(top - scrollTop) >= 0.5) {
      makeRoom(top)
      scroller.scrollTop = top
    }
  }
  makeRoom(scroller.scrollTop)
  return captureScroll(elements, readingId)
}

/** The anchor is the card that is being read, else the first that begins on the screen, else the one that fills it. */
export function captureScroll({ scroller, list }: ScrollElements, readingId: string | null): ScrollCapture {
  const cards = visibleCards(scroller).filter(card => !card.closest('[data-closing]'))
  const card =
    cards.find(({ dataset }) => dataset.cardId === readingId) ??
    cards.find(card => screenTopOf(card, scroller) >= 0) ??
    cards[0]
  return {
    anchor: card ? { id: card.dataset.cardId!, screenTop: screenTopOf(card, scroller) } : null,
    top: scroller.scrollTop,
    edge: scroller.getBoundingClientRect().top,
    lead: list.offsetTop,
  }
}

export function visibleCards(scroller: HTMLElement): HTMLElement[] {
  const screen = scroller.getBoundingClientRect()
  return [...scroller.querySelectorAll<HTMLElement>('[data-card-id]')].filter(card => {
    const { top, bottom } = card.getBoundingClientRect()
    return bottom > screen.top && top < screen.bottom
  })
}

export const cardElement = (scroller: HTMLElement, id: string) =>
  scroller.querySelector<HTMLElement>(`[data-card-id="${CSS.escape(id)}"]`)

export const screenTopOf = (element: Element, scroller: Element): number =>
  element.getBoundingClientRect().top - scroller.getBoundingClientRect().top
