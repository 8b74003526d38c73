import { collapseSpaces } from './plainText'

/** What a program printed, as one short line. */
export const compactCommandOutput = (output: unknown, longest = 500): string =>
  collapseSpaces(String(output ?? '')).slice(0, longest)
