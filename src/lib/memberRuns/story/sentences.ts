/** Fits words that others wrote into the texts about a member's work. */

export const withoutEndMarks = (text: string): string => text.replace(/[.!?]+$/, '')

/** "TRQ-12: Fix the login" is "Fix the login". */
export const withoutTaskReference = (title: string): string =>
  title.replace(/^[A-Z]{2,6}-\d+\s*[:—-]?\s*/, '')

/** Leaves out empty sentences. */
export const joinSentences = (...sentences: (string | undefined)[]): string =>
  sentences.filter(Boolean).join(' ')
