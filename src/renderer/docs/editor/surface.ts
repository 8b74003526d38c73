/** The editable element of an open document: it shows the draft, and turns what happens in it into the next draft. */
import type { Bridge } from '../../../../bridge/page'
import { likeBefore } from '../../../lib/docs/markdown/likeBefore'
import { handleEditorClick } from './blocks/handleEditorClick'
import { hydrateBlocks } from './blocks/hydrateBlocks'
import type { TextQuestion } from './controls/TextPrompt'
import type { DraftHistory } from './draftHistory'
import { keepLineAtEnd } from './editing/blockKinds'
import { type Caret, captureCaret, restoreCaret } from './editing/caretPath'
import { handleEditorCopy } from './editing/copy'
import { keepSelectionAcrossFocus } from './editing/keepSelection'
import { handleEditorKey } from './editing/keys'
import { handleEditorPaste } from './editing/paste'
import { handleBeforeInput, handleInput, makeRoom } from './editing/typing'
import { followSight, layOutWithinReach } from './longDocument'
import { observeRawBlockEdits } from './roundTrip/editWatch'
import { elementToMarkdown } from './roundTrip/elementToMarkdown'
import { hydrateDocImages } from './roundTrip/hydrateDocImages'
import { showMarkdown } from './roundTrip/showMarkdown'

/** Typing is gathered into one step until it pauses, but not for ever. */
const PAUSE_MS = 400
const LONGEST_STEP_MS = 3000

/** What the surface and its blocks know of the world around them. */
export interface SurfaceHost {
  documentPath?: string
  projectPath?: string
  bridge: Bridge
  /** Select all was pressed with everything selected already. */
  onSelectAllInSource?: () => void
  /** A key is being typed. `peek` gives the text with what isn't recorded yet, and leaves the undo step whole. */
  onTyping?: (peek: () => string | undefined) => void
  askForText: (question: TextQuestion) => Promise<string | undefined>
  /** Puts the focus behind the text. */
  leaveText: () => void
  /** Says something at the foot of the text, for a moment. */
  tell: (note: string) => void
}

/** What the surface's own frame adds to what it is given. */
export type GivenHost = Omit<SurfaceHost, 'askForText' | 'leaveText' | 'tell'>

export interface Surface {
  readonly root: HTMLElement
  readonly host: SurfaceHost
  /** Makes a change of the elements one step of the history, hydrates what it added and reports the new text. */
  edit<Result>(change: () => Result): Result
  /** The browser is about to make a change, which joins those typed just before. */
  gather(): void
  /** Records what has been gathered. */
  flush(): void
  undo(): void
  redo(): void
  close(): void
}

export function openSurface(
  root: HTMLElement,
  history: DraftHistory,
  currentHost: () => SurfaceHost,
): Surface {
  const { revision } = history
  let shownText = history.draft
  /** Tells whether anything was edited. */
  let lastRead: string | undefined
  let pending: { before?: Caret; since: number; timer?: number } | undefined

  function hydrate() {
    keepLineAtEnd(root)
    layOutWithinReach(root)
    hydrateBlocks(surface)
    void hydrateDocImages(root, surface.host.documentPath, surface.host.bridge.readDocImage)
  }

  const read = () => likeBefore(shownText, elementToMarkdown(root))

  function noteLastRead() {
    lastRead ??= read()
  }

  function takePending() {
    const taken = pending
    clearTimeout(taken?.timer)
    pending = undefined
    return taken
  }

  function record(before: Caret | undefined) {
    const text = read()
    // With a new revision the draft is another document's, and this surface is about to go.
    if (text === lastRead || history.revision !== revision) return
    lastRead = text
    shownText = text
    history.recordDraft(shownText, { before, after: captureCaret(root) })
  }

  function flush() {
    const typed = takePending()
    if (typed) record(typed.before)
  }

  function peek() {
    const text = pending && read()
    return text === lastRead ? undefined : text
  }

  const surface: Surface = {
    root,
    get host() {
      return currentHost()
    },
    edit(change) {
      flush()
      const before = captureCaret(root)
      noteLastRead()
      const result = change()
      hydrate()
      record(before)
      return result
    },
    gather() {
      if (pending && performance.now() - pending.since > LONGEST_STEP_MS) flush()
      noteLastRead()
      pending ??= { before: captureCaret(root), since: performance.now() }
      clearTimeout(pending.timer)
      pending.timer = window.setTimeout(flush, PAUSE_MS)
      surface.host.onTyping?.(peek)
    },
    flush,
    undo() {
      flush()
      history.undo()
    },
    redo() {
      flush()
      history.redo()
    },
    close() {
      takePending()
      history.flushPendingRef.current = null
      cancelIdleCallback(warmUp)
      listening.abort()
      unsubscribe()
      stopWatching()
    },
  }

  showMarkdown(root, shownText)
  const stopWatching = observeRawBlockEdits(root)
  hydrate()
  // The first reading converts every block, which the first key shouldn't have to wait for.
  const warmUp = requestIdleCallback(noteLastRead)
  history.flushPendingRef.current = flush
  const unsubscribe = history.subscribe(caret => {
    if (history.draft === shownText) return
    takePending()
    const wanted = root.contains(document.activeElement) ? (caret ?? captureCaret(root)) : undefined
    shownText = history.draft
    lastRead = undefined
    showMarkdown(root, shownText)
    hydrate()
    if (wanted) restoreCaret(root, wanted, { reveal: wanted === caret })
  })

  const listening = new AbortController()
  const on = <Name extends keyof HTMLElementEventMap>(
    name: Name,
    handle: (event: HTMLElementEventMap[Name], surface: Surface) => void,
  ) => root.addEventListener(name, event => handle(event, surface), listening)
  // Before anything changes: by the time of its click, a check box has done so already.
  for (const name of ['pointerdown', 'keydown'] as const)
    on(name, () => {
      noteLastRead()
      layOutWithinReach(root)
    })
  on('keydown', handleEditorKey)
  on('beforeinput', handleBeforeInput)
  // An input method reports a replaced selection once it is gone.
  on('compositionstart', (_, surface) => makeRoom(surface))
  on('input', handleInput)
  // When `gather` told of it, the browser hadn't made its change yet.
  on('input', () => surface.host.onTyping?.(peek))
  on('paste', handleEditorPaste)
  on('copy', handleEditorCopy)
  on('cut', handleEditorCopy)
  on('click', handleEditorClick)
  // Text that the browser drags would take the source of its whole block along. Blocks move by their grip.
  on('dragstart', event => event.preventDefault())
  on('focusout', flush)
  keepSelectionAcrossFocus(root, listening)
  followSight(root, listening)
  document.execCommand('defaultParagraphSeparator', false, 'p')
  return surface
}
