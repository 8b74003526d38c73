/** How long texts fit into one line. The ellipsis counts within the bound. */

/** Keeps the end: of a path, that is the file. */
export const short = (text: string, longest = 40): string =>
  text.length > longest ? `…${text.slice(1 - longest)}` : text

/** Keeps the start, on one line. */
export function shortHead(text: string, longest = 60): string {
  const line = oneLine(text)
  return line.length > longest ? `${line.slice(0, longest - 1)}…` : line
}

export const oneLine = (text: string): string => text.replace(/\s+/g, ' ').trim()

export const prettyName = (name: string): string => name.replace(/[_-]+/g, ' ').trim()
