import { toUSVString } from 'node:util'

/** Half a character, as a cut text may end in, breaks JSON on the way into another program: it becomes U+FFFD. */
export const sanitizeJsonText = (value: unknown): string => toUSVString(String(value ?? ''))
