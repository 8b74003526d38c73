/** How a reply says that it was stopped or cut off. These lines are part of saved texts; the thread view hides them. */

/** Ends a reply that a reload or a quit cut off. */
export const INTERRUPTED_TURN_MARKER =
  '[interrupted: app refreshed while this turn was running. Retry to continue.]'

export const TURN_INTERRUPTED_TEXT = 'Turn interrupted before completion. Retry to run it again.'
export const VOICE_TURN_INTERRUPTED_TEXT =
  'Voice-triggered turn interrupted before completion. Retry to run it again.'

const STOPPED_LINE = /(?:^|\n)[^\S\n]*\[stopped by user\]$/i

export function stripInterruptedMarker(text: string): string {
  return text
    .replace(INTERRUPTED_TURN_MARKER, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

export const endsWithStoppedLine = (text: string): boolean => STOPPED_LINE.test(text.trimEnd())

export const stripStoppedAndMarker = (text: string): string =>
  stripInterruptedMarker(text.trimEnd().replace(STOPPED_LINE, ''))
