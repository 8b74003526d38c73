import { compactInlineText } from '../../base/text/plainText'

/** A field of a foreign record on one line, with dots where it was cut. */
export const clip = (value: unknown, longest = Infinity): string => compactInlineText(value, longest)
