export interface DocTexts {
  diskContent: string
  /** What the editor holds. */
  draft: string
  /** What the editor last loaded or saved. */
  savedDraft: string
}

/** What an editor does when its file has changed. Unsaved edits are never replaced without asking. */
export function decideDocReload({
  diskContent,
  draft,
  savedDraft,
}: DocTexts): 'ignore' | 'reload' | 'banner' {
  if (diskContent === savedDraft) return 'ignore'
  return draft === savedDraft || diskContent === draft ? 'reload' : 'banner'
}
