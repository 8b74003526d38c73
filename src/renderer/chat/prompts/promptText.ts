/** Stands between all that an engine is told and the request, which comes last. A request may hold such a line, too. */
export const SEPARATOR = '\n\n---\n\n'

/** A piece of what an engine is told. A session that has it isn't told again until its text has changed. */
export interface Block {
  about: string
  text: string
  /** The engine's lane writes it, right before everything else. */
  isWrittenByLane?: boolean
}

type Piece = string | false | undefined

/** Both leave out what is empty. */
export const lines = (...pieces: Piece[]): string => pieces.filter(Boolean).join('\n')
export const paragraphs = (...pieces: Piece[]): string => pieces.filter(Boolean).join('\n\n')

/** The value after its label, or nothing when there is no value. */
export const labelled = (label: string, value: string | undefined): string => (value ? label + value : '')

export const beforeRequest = (blocks: readonly Block[], request: string): string =>
  [
    ...blocks.map(({ text, isWrittenByLane }) => (isWrittenByLane ? '' : text.trim())).filter(Boolean),
    request,
  ].join(SEPARATOR)
