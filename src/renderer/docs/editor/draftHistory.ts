import type { Caret } from './editing/caretPath'

const MOST_STEPS = 200
/** Every step holds the whole text, so a huge document gets fewer. */
const MOST_CHARACTERS = 64_000_000

/** Where the caret stood before an edit and after it. */
export interface Carets {
  before?: Caret
  after?: Caret
}

type Step = Carets & { text: string }

export type DraftHistory = ReturnType<typeof createDraftHistory>

/** The texts that a document has had while it was open. Going back gives the very bytes that were there. */
export function createDraftHistory(value: string, onChange: (text: string) => void) {
  let steps: Step[] = [{ text: value }]
  let at = 0
  let revision = 0
  const listeners = new Set<(caret?: Caret) => void>()

  function publish(caret?: Caret) {
    for (const listen of listeners) listen(caret)
  }

  function go(to: number, caret: Caret | undefined) {
    if (!steps[to]) return
    at = to
    publish(caret)
    onChange(steps[at]!.text)
  }

  return {
    get draft() {
      return steps[at]!.text
    },
    /** Each has a surface of its own. */
    get revision() {
      return revision
    },
    /** Commits what is still being typed. The surface fills it in. */
    flushPendingRef: { current: null as (() => void) | null },

    recordDraft(text: string, carets?: Carets) {
      if (text === steps[at]!.text) return
      const kept = Math.min(MOST_STEPS, Math.ceil(MOST_CHARACTERS / text.length))
      steps = [...steps.slice(0, at + 1).slice(-kept), { text, ...carets }]
      go(steps.length - 1, carets?.after)
    },

    /** Another text takes the draft's place. That is no edit, and no undo leads back over it. */
    resetDraft(text: string, { preserveRevision }: { preserveRevision: boolean }) {
      steps = [{ text }]
      at = 0
      if (preserveRevision) publish()
      else revision++
    },

    undo: () => go(at - 1, steps[at]!.before),
    redo: () => go(at + 1, steps[at + 1]?.after),

    /** Hears of every new draft of the same revision. */
    subscribe(listen: (caret?: Caret) => void): () => void {
      listeners.add(listen)
      return () => listeners.delete(listen)
    },
  }
}
