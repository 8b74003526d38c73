import type { KeyboardEvent } from 'react'

/** The keys of a list of options under a filter field. It is given to what holds both; an option carries `data-option`. */
export function optionListKeyDown(event: KeyboardEvent<HTMLElement>): void {
  if (event.defaultPrevented || event.nativeEvent.isComposing) return
  // A dialog that one of its rows has opened is drawn elsewhere, and its keys are its own.
  if (!event.currentTarget.contains(event.target as Node)) return
  const options = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-option]')]
  const index = options.indexOf(event.target as HTMLElement)
  const isInField = event.target instanceof HTMLInputElement
  const indexes: Record<string, number | undefined> = {
    ArrowDown: (index + 1) % options.length,
    ArrowUp: index < 0 ? 0 : index - 1,
    ...(isInField ? { Enter: 0 } : { Home: 0, End: -1 }),
  }
  const wanted = indexes[event.key]
  if (wanted === undefined) return
  event.preventDefault()
  options.at(wanted)?.[event.key === 'Enter' ? 'click' : 'focus']()
}
