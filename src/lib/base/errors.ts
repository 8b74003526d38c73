import { recordOf, textOf } from './json/fields'

/** The words of whatever was thrown; `otherwise` when it has none. */
export const messageOf = (error: unknown, otherwise = ''): string =>
  (typeof error === 'object' ? textOf(recordOf(error).message) : String(error ?? '')) || otherwise

/** The system's name for a failure, such as `ENOENT`; empty text when it has none. */
export const codeOf = (error: unknown): string => textOf(recordOf(error).code)

/** True when `message` says that the program to start isn't there. */
export const tellsOfMissingProgram = (message: string): boolean => /\bspawn \S+ ENOENT\b/.test(message)

/** For `.catch`: a missing file gives undefined, and every other failure stays one. */
export function ifMissing(error: unknown): undefined {
  if (codeOf(error) !== 'ENOENT') throw error
}

export function demand(holds: unknown, otherwise: string): asserts holds {
  if (!holds) throw new Error(otherwise)
}
