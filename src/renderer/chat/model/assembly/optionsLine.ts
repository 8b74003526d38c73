/** Next moves that an engine offers in a line of its text, `OPTIONS: [Run the tests, Show the diff]`: they become chips. */
import { codeRanges } from './code'

const MOST_OPTIONS = 4

/** Its list ends on the same line. A label in quotation marks may hold brackets. */
const OPTIONS_LINE =
  /(?<=^|\s)OPTIONS:[ \t]*\[((?:[ \t,]*"(?:[^"\\\n]|\\.)*")+[ \t,]*|[^\]\n]*)\][ \t]*(\n?)/g

/**
 * Engines like to mark it up, or to give each label a line. Such a line must hold nothing else, as prose speaks of
 * options, too.
 */
const DRESSED_LINE =
  /^[ \t]*(?:(?:[-*+>]|#{1,6}|\d+[.)])[ \t]+)*[*_`]*(?:OPTIONS|Options)[*_]*:[*_]*(?:\s*(\[(?:[\s,]*"(?:[^"\\\n]|\\.)*")+[\s,]*\])|[ \t]*(\[[^\]\n]*\]))[*_`]*\.?[ \t]*$/gm

export interface LiftedOptions {
  text: string
  labels: string[]
}

export const mayHoldOptions = (text: string): boolean => /O(?:PTIONS|ptions)[*_]*:[*_]*\s*\[/.test(text)

/** The text without its option lines, and what the last of them offered. Lines in code stay: they are shown, not meant. */
export function liftOptionsLine(reply: string): LiftedOptions {
  if (!mayHoldOptions(reply)) return { text: reply, labels: [] }
  const text = undressed(reply)
  const code = codeRanges(text)
  let labels: string[] = []

  const left = text.replace(OPTIONS_LINE, (line, list: string, lineBreak: string, start: number) => {
    const end = start + line.length
    if (code.some(([from, to]) => start >= from && end <= to)) return line
    const found = labelsOf(list)
    if (found.length > 0) labels = found
    if (!lineBreak && end < text.length) return '\n'
    const isWholeLine = start === 0 || text[start - 1] === '\n'
    return isWholeLine ? '' : lineBreak
  })
  return { text: left.replace(/^(?:[^\S\n]*\n)+/, '').trimEnd(), labels }
}

/** Where the whole line is code, only the marks around it made it so. */
function undressed(text: string): string {
  const code = codeRanges(text)
  return text.replace(DRESSED_LINE, (line, quoted: string | undefined, plain: string, start: number) =>
    code.some(([from, to]) => from < start && to >= start + line.length)
      ? line
      : `OPTIONS: ${quoted?.replace(/\s*\n\s*/g, ' ') ?? plain}`,
  )
}

/** Separated by commas, or by bars where a label holds a comma; quoted or not. */
function labelsOf(list: string): string[] {
  const quoted = [...list.matchAll(/"((?:[^"\\]|\\.)*)"/g)].map(([, label]) => label!.replace(/\\(.)/g, '$1'))
  const labels = quoted.length > 0 ? quoted : list.split(list.includes('|') ? '|' : ',')
  return labels
    .map(label =>
      label
        .trim()
        .replace(/^['“‘](.*)['”’]$/, '$1')
        .trim(),
    )
    .filter(Boolean)
    .slice(0, MOST_OPTIONS)
}
