/** Stands between what an engine is told and the person's words. Whoever needs those takes what follows the last one. */
export const SEPARATOR = '\n\n---\n\n'

type Piece = string | false | undefined

/** Both leave out what is empty. */
export const lines = (...pieces: Piece[]): string => pieces.filter(Boolean).join('\n')
export const paragraphs = (...pieces: Piece[]): string => pieces.filter(Boolean).join('\n\n')

/** The value after its label, or nothing when there is no value. */
export const labelled = (label: string, value: string | undefined): string => (value ? label + value : '')
