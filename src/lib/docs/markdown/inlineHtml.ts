/** Inline markdown, for display. It can't be reversed in general: untouched prose is saved from its carried source. */
import { escapeHtml } from './markup'

const CODE = /`([^`]+)`/g
const BOLD_ITALIC = /(?<!\*)\*\*\*(?![*\s])([^*]+)(?<!\s)\*\*\*(?!\*)/g
/** May hold single asterisks, and end with one that closes an italic. */
const BOLD = /\*\*(?!\s|\*\*)([^*]*(?:\*(?!\*)[^*]*)*(?:\*(?=\*\*(?!\*)))?)(?<!\s)\*\*/g
const STRUCK = /~~([^~]+)~~/g
const ITALIC = /\*(?!\s)([^*]+)(?<!\s)\*/g
/** Between two numbers, also as in 2*(3+4), 12*$3.50 and 40cm*30cm. Not so the end of *Review, 50*(4). */
const MULTIPLICATION = /(?<=[\d)][\p{L}\p{N}\p{Sc}%]{0,3})\*(?=\p{Sc}?\d|\(\d[^()]*[-+*/])/gu

export function inlineMdToHtml(text: string): string {
  // Finished pieces are set aside as <0>, <1> and so on. Escaped text holds no "<", so nothing else looks like that.
  const aside: { html: string; source: string }[] = []
  const putBack = (marked: string, form: 'html' | 'source') =>
    marked.replace(/<(\d+)>/g, (_, index) => aside[index]![form])
  const setAside = (html: string, source: string) =>
    `<${aside.push({ html: putBack(html, 'html'), source: putBack(source, 'source') }) - 1}>`
  const value = (marked: string) => putBack(marked, 'source')
  const italic = (marked: string) => marked.replace(ITALIC, '<em>$1</em>')

  let html = escapeHtml(text).replace(CODE, (source, code) =>
    setAside(`<code data-md-inline="">${code}</code>`, source),
  )
  html = replaceLinks(html, '![', (source, alt, target) =>
    setAside(
      `<img src="${value(target)}" alt="${value(alt)}" data-md-image="" contenteditable="false">`,
      source,
    ),
  )
  html = replaceLinks(html, '[', (source, label, target) =>
    label ? setAside(`<a href="${value(target)}">${label}</a>`, source) : source,
  )
  html = html
    .replace(MULTIPLICATION, sign => setAside(sign, sign))
    .replace(BOLD_ITALIC, (source, words) => setAside(`<strong><em>${words}</em></strong>`, source))
    .replace(BOLD, (source, words) => setAside(`<strong>${italic(words)}</strong>`, source))
    .replace(STRUCK, '<del>$1</del>')
  return putBack(italic(html), 'html')
}

/**
 * Lines that were only wrapped flow together, for a page shows a line feed as a space; so a paragraph that is edited stays
 * wrapped as it was. Two spaces or a backslash at the end of a line make a break.
 */
export function renderProseLines(lines: string[]): string {
  const segments: string[][] = [[]]
  for (const line of lines) {
    const breaks = lines.length > 1 && /(?: {2}|\\)$/.test(line)
    segments.at(-1)!.push(!breaks ? line : line.endsWith('\\') ? line.slice(0, -1) : line.trimEnd())
    if (breaks) segments.push([])
  }
  return segments.map(segment => inlineMdToHtml(segment.join('\n'))).join('<br>')
}

/** Finds `[label](target)` by hand: a pattern would read a long run of open brackets again from each of them. */
function replaceLinks(
  text: string,
  opening: string,
  replace: (source: string, label: string, target: string) => string,
): string {
  const targetStop = /[)\s]|$/g
  let result = ''
  let copied = 0
  let end = 0
  for (let start = text.indexOf(opening); start >= 0; ) {
    const close = text.indexOf(']', start)
    if (close < 0) break
    const target = close + 2
    if (text[close + 1] === '(') {
      if (end < target) {
        targetStop.lastIndex = target
        end = targetStop.exec(text)!.index
      }
      if (end > target && text[end] === ')') {
        const label = text.slice(start + opening.length, close)
        result +=
          text.slice(copied, start) + replace(text.slice(start, end + 1), label, text.slice(target, end))
        copied = end + 1
      }
    }
    start = text.indexOf(opening, Math.max(close, copied))
  }
  return result + text.slice(copied)
}
