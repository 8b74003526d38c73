/** Keeps the main process supplied with what a document's file lacks: a page that is closed gets no last word. */
import type { Bridge } from '../../../bridge/page'

/** Reading and sending a long text takes its time, so it waits for a pause in the typing. A short one goes at once. */
const CHARACTERS_PER_MS = 5000
const SHORT_TEXT = 50_000

export interface UnsavedText {
  path: string
  text: string
  /** What the file may hold. */
  replaces: string[]
}

export function createDraftHandOver(
  bridge: Pick<Bridge, 'keepMarkdownDraft'>,
  unsaved: () => UnsavedText | undefined,
) {
  let heldPath: string | undefined
  let timer: ReturnType<typeof setTimeout> | undefined

  // Only a safety net: the autosave reports its own failures.
  const send = ({ path, text, replaces }: UnsavedText) =>
    bridge.keepMarkdownDraft(path, text, replaces).catch(() => {})

  function now(): void {
    clearTimeout(timer)
    const draft = unsaved()
    if (heldPath && heldPath !== draft?.path) void send({ path: heldPath, text: '', replaces: [] })
    if (draft) void send(draft)
    heldPath = draft?.path
  }

  function soon(textLength: number): void {
    clearTimeout(timer)
    // Not even the shortest timer: the browser holds timers back while keys keep coming.
    if (textLength <= SHORT_TEXT) queueMicrotask(now)
    else timer = setTimeout(now, textLength / CHARACTERS_PER_MS)
  }

  return { now, soon }
}
