/** How long texts fit into one line. The ellipsis counts within the bound. */
import { clipText, collapseSpaces, ellipsizeStart } from '../../../../lib/base/text/plainText'

/** Keeps the end: of a path, that is the file. */
export const short = (text: string, longest = 40): string => ellipsizeStart(text, longest)

/** Keeps the start, on one line. As `oneLine`, but the cut may follow a blank. */
export const shortHead = (text: string, longest = 60): string => clipText(collapseSpaces(text), longest)

export const prettyName = (name: string): string => name.replace(/[_-]+/g, ' ').trim()
