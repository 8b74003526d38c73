import { textOf } from '../../base/json/fields'
import { compactInlineText } from '../../base/text/compactInlineText'

/** A field of a foreign record on one line, with dots where it was cut. */
export const clip = (value: unknown, longest = Infinity): string => compactInlineText(textOf(value), longest)
