/** The box in which the orb speaks, one line at a time, and what the person has in hand below it. */
import { createStore } from 'zustand/vanilla'

export interface DialogueState {
  /** The number tells two lines of the same words apart. */
  line?: { number: number; text: string }
  queue: readonly string[]
  isTyping: boolean
  isFolded: boolean
  selected: number
  freeText: string
}

export type Dialogue = ReturnType<typeof createDialogue>

export function createDialogue() {
  const state = createStore<DialogueState>(() => ({
    queue: [],
    isTyping: false,
    isFolded: false,
    selected: 0,
    freeText: '',
  }))

  /** In place of whatever was still to be said. */
  function say([text, ...queue]: readonly string[]): void {
    if (text === undefined) return
    state.setState(({ line }) => ({ line: { number: (line?.number ?? 0) + 1, text }, queue, isTyping: true }))
  }

  const finishLine = () => state.setState({ isTyping: false })

  return {
    state,
    say,
    finishLine,

    /** After what the person hasn't read yet. */
    sayNext(lines: readonly string[]): void {
      const { isTyping, queue } = state.getState()
      if (isTyping || queue.length > 0) state.setState({ queue: [...queue, ...lines] })
      else say(lines)
    },

    /** False when there is nothing left to show. */
    advance(): boolean {
      const { isTyping, queue } = state.getState()
      if (isTyping) finishLine()
      else say(queue)
      return isTyping || queue.length > 0
    },

    select: (selected: number) => state.setState({ selected }),
    setFolded: (isFolded: boolean) => state.setState({ isFolded }),
    setFreeText: (freeText: string) => state.setState({ freeText }),
  }
}
