/** The box in which the orb speaks, one line at a time, and the person's selection and text below it. */
import { createStore } from 'zustand/vanilla'

export interface DialogueState {
  /** `number` distinguishes two lines with the same text. */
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

  /** Replaces all unread lines. */
  function say([text, ...queue]: readonly string[]): void {
    if (text === undefined) return
    state.setState(({ line }) => ({ line: { number: (line?.number ?? 0) + 1, text }, queue, isTyping: true }))
  }

  const finishLine = () => state.setState({ isTyping: false })

  return {
    state,
    say,
    finishLine,

    /** Adds lines behind the unread ones. */
    sayNext(lines: readonly string[]): void {
      const { isTyping, queue } = state.getState()
      if (isTyping || queue.length > 0) state.setState({ queue: [...queue, ...lines] })
      else say(lines)
    },

    /** False if there is nothing left to show. */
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
