/**
 * One document from its opening to its closing: the text, the autosave, and what becomes of a change on disk. Whatever
 * touches the file runs in turn, so a save never meets a rename or the reading of its own echo.
 */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../bridge/page'
import { answerOrRefuse } from '../../lib/base/answers'
import { createKeyedQueue } from '../../lib/base/async/keyedQueue'
import { decideDocReload } from '../../lib/docs/decideDocReload'
import { createDraftHandOver } from './draftHandOver'

const AUTOSAVE_MS = 500

export type DocumentBridge = Pick<Bridge, 'readFile' | 'writeFile' | 'keepMarkdownDraft' | 'renameDoc'>

/** Why the text isn't in the file. */
export type SaveProblem =
  | { kind: 'conflict'; diskContent: string; readOnly?: string }
  | { kind: 'missing' }
  | { kind: 'failed'; error: string }

export interface DocumentState {
  path: string
  text: string
  /** The text last known to be on disk. */
  savedText: string
  /** Why the document can only be looked at. */
  readOnly?: string
  problem?: SaveProblem
  /** Closing failed: its edits could be kept nowhere. */
  isHeldOpen?: boolean
  /** A line that goes away by itself. */
  notice?: string
}

export interface DocumentSessionNeeds {
  bridge: DocumentBridge
  path: string
  text: string
  readOnly?: string
  onRenamed: (from: string, to: string) => void
}

export type DocumentSession = ReturnType<typeof createDocumentSession>

export const isMissingFile = (error: string): boolean =>
  /ENOENT|no such file|not found|not a file/i.test(error)

export function createDocumentSession({ bridge, onRenamed, ...opened }: DocumentSessionNeeds) {
  const state = createStore<DocumentState>(() => ({ ...opened, savedText: opened.text }))
  const queue = createKeyedQueue()
  const inTurn = <Result>(work: () => Promise<Result>) => queue('file', work)
  /** The editor fills these in while it is shown. */
  const readDraftRef = { current: null as (() => string) | null }
  const recordDraftRef = { current: null as ((text: string) => void) | null }
  let autosave: ReturnType<typeof setTimeout> | undefined
  let noticeEnd: ReturnType<typeof setTimeout> | undefined
  /** A text outside the file that needs no rescue: in the version history, or given up. */
  let settledText: string | undefined
  let textBeingWritten: string | undefined
  let peekTyped: (() => string | undefined) | undefined

  const handOver = createDraftHandOver(bridge, () => {
    const { path, text: recorded, savedText } = state.getState()
    const text = peekTyped?.() ?? recorded
    const replaces = textBeingWritten === undefined ? [savedText] : [savedText, textBeingWritten]
    if (text !== settledText && replaces.some(other => other !== text)) return { path, text, replaces }
  })
  state.subscribe(({ text }) => handOver.soon(text.length))

  /** With what is still being typed. */
  function latest(): DocumentState {
    readDraftRef.current?.()
    return state.getState()
  }

  function onEdited(text: string): void {
    state.setState({ text })
    clearTimeout(autosave)
    // Takes only what the editor has recorded: reading its draft would cut the person's undo step in two.
    autosave = setTimeout(() => inTurn(() => save(state.getState())), AUTOSAVE_MS)
  }

  /** True when the text is in the file. */
  async function save({ path, text, savedText, problem }: DocumentState): Promise<boolean> {
    if (problem && problem.kind !== 'failed') return false
    if (text === savedText && !problem) return true
    return write(path, text, savedText)
  }

  async function write(path: string, text: string, expected?: string): Promise<boolean> {
    textBeingWritten = text
    handOver.now()
    const answer = await put(path, text, expected)
    textBeingWritten = undefined
    if (answer.ok) state.setState({ savedText: text, problem: undefined, isHeldOpen: false })
    else if ('diskContent' in answer && answer.diskContent !== undefined) meetDisk(answer.diskContent)
    else fail(answer.error ?? '')
    return answer.ok
  }

  const put = (path: string, text: string, expected?: string) =>
    answerOrRefuse(() => bridge.writeFile(path, text, expected))

  function fail(error: string): void {
    state.setState({ problem: isMissingFile(error) ? { kind: 'missing' } : { kind: 'failed', error } })
  }

  function meetDisk(diskContent: string, readOnly?: string): void {
    const { text, savedText, problem, ...shown } = latest()
    const decision = decideDocReload({ diskContent, draft: text, savedDraft: savedText })
    // The file may have changed its encoding only.
    const isRecoded = readOnly !== shown.readOnly && text === diskContent
    if (decision === 'reload' || isRecoded) {
      // Saves keep what they replace; but the text as first opened may be nowhere else. Versions are listed in the order in
      // which they were kept, so the next save waits for this one.
      if (savedText === opened.text && savedText !== diskContent)
        void inTurn(() => answerOrRefuse(() => bridge.keepMarkdownDraft(state.getState().path, savedText)))
      load(diskContent, readOnly)
    } else if (decision === 'banner') state.setState({ problem: { kind: 'conflict', diskContent, readOnly } })
    else if (problem && problem.kind !== 'failed') {
      // The file is back as it was, so the edits that waited can go in.
      state.setState({ problem: undefined, isHeldOpen: false })
      onEdited(text)
    }
  }

  function load(text: string, readOnly?: string): void {
    state.setState({ text, savedText: text, readOnly, problem: undefined, isHeldOpen: false })
  }

  async function readDisk(): Promise<void> {
    const {
      content,
      readOnly,
      error = '',
      truncated,
      binary,
    } = await bridge.readFile(state.getState().path).catch(() => ({}) as never)
    if (content !== undefined && !truncated && !binary) meetDisk(content, readOnly)
    // Any other failure is told by the next save.
    else if (isMissingFile(error)) fail(error)
  }

  /** Puts edits that aren't in the file into its version history. True when nothing is left to lose. */
  async function keepDraft(): Promise<boolean> {
    const { path, text, savedText } = latest()
    if (text === savedText || text === settledText) return true
    const { ok } = await answerOrRefuse(() => bridge.keepMarkdownDraft(path, text))
    if (ok) settledText = text
    handOver.now()
    return ok
  }

  /** Puts another text into the file and on the screen. What is typed meanwhile wins. */
  async function replaceText(replacement: string) {
    const { path, text, savedText } = latest()
    if (!(await keepDraft())) return { outcome: 'not written' } as const
    const written = await put(path, replacement, savedText)
    if (!written.ok) return { outcome: 'not written', error: written.error } as const
    const typed = latest().text
    if (typed === text) {
      load(replacement)
      return { outcome: 'replaced' } as const
    }
    const { ok, error } = await put(path, typed, replacement)
    state.setState({ savedText: ok ? typed : replacement })
    return { outcome: ok ? 'draft kept' : 'draft not written', error } as const
  }

  function tell(notice: string, forMs: number): void {
    state.setState({ notice })
    clearTimeout(noticeEnd)
    noticeEnd = setTimeout(() => state.setState({ notice: undefined }), forMs)
  }

  return {
    state,
    readDraftRef,
    recordDraftRef,
    onEdited,
    onTyping(peek: () => string | undefined): void {
      peekTyped = peek
      handOver.soon(state.getState().text.length)
    },
    tell,
    latestText: () => latest().text,
    replaceText: (text: string) => inTurn(() => replaceText(text)),

    /** Changes the text as the person could: it is saved, and can be undone. */
    edit(change: (text: string) => string): void {
      const { readOnly } = state.getState()
      const record = recordDraftRef.current ?? onEdited
      if (readOnly) tell(readOnly, 8000)
      else record(change(latest().text))
    },

    /** Saves now. True when the text is in the file. */
    flush: () => inTurn(() => save(latest())),

    checkDisk: () => inTurn(readDisk),

    /** The text on disk isn't lost: a save keeps what it replaces. */
    keepMine: () =>
      inTurn(async () => {
        // A file that has come back meanwhile is asked about, not overwritten.
        const wasMissing = state.getState().problem?.kind === 'missing'
        if (wasMissing) await readDisk()
        const { path, text, problem } = latest()
        if (problem?.kind === 'missing') await write(path, text)
        else if (problem?.kind === 'conflict' && !wasMissing) await write(path, text, problem.diskContent)
      }),

    takeTheirs: () =>
      inTurn(async () => {
        const { problem } = state.getState()
        if (problem?.kind !== 'conflict') return
        if (await keepDraft()) load(problem.diskContent, problem.readOnly)
        else tell('Your edits could not be kept as a draft, so they stay here.', 6000)
      }),

    rename: (name: string) =>
      inTurn(async () => {
        if (!(await save(latest()))) return tell('Could not save pending edits before rename', 3500)
        const from = state.getState().path
        const answer = await answerOrRefuse(() => bridge.renameDoc(from, name), 'rename failed')
        if (!answer.ok) return tell(answer.error || 'rename failed', 3500)
        if (answer.unchanged || !answer.path) return
        onRenamed(from, answer.path)
        state.setState({ path: answer.path })
        tell('renamed', 2500)
      }),

    /** Call it before closing the document. False when closing would lose edits. */
    secure: () =>
      inTurn(async () => {
        const isSafe = (await save(latest())) || (await keepDraft())
        state.setState({ isHeldOpen: !isSafe })
        return isSafe
      }),

    /** The person gives up the edits that aren't in the file. */
    discard(): void {
      settledText = latest().text
      handOver.now()
    },

    /** The page is going away, and the main process is to save the rest. */
    handOver: handOver.now,
  }
}
