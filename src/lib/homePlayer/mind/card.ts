/** Turns a model's reply or a file's content into a card. Missing and wrong fields get defaults, so no idea is lost. */
import type { MindIdea } from '../../../types'
import { type Fields, listOf, numberOf, recordOf, textOf } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import { drawPicture } from './picture/drawPicture'

export const SHAPES = ['flow', 'loop', 'contrast', 'stack', 'target', 'tree'] as const
// biome-ignore format: one list
export const MOVES = ['wish', 'analogy', 'reframe', 'inversion', 'first-principles', 'constraint', 'question', 'plan'] as const

const LONGEST_REPLY = 65_536

export function cardOf(
  { id, at, said }: Pick<MindIdea, 'id' | 'at' | 'said'>,
  reply: Fields,
  mayLinkTo: (id: string) => boolean,
): MindIdea {
  const shape = SHAPES.find(known => known === reply.shape) ?? 'stack'
  const named = distinct(listOf(reply.labels).map(label => firstWords(cleaned(label, 28), 5)))
  const labels = named.length < 2 ? ['Idea', 'Next step'] : named.slice(0, 6)
  const { move, note, links } = recordOf(reply.thinking)
  return {
    id,
    at,
    said,
    sentence: firstWords(reply.sentence, 20) || firstWords(said, 20) || 'An idea to explore.',
    shape,
    labels,
    svg: drawPicture(shape, labels),
    thinking: {
      move: MOVES.find(known => known === move) ?? 'wish',
      note: cleaned(note, 160) || 'You named something you want to make real.',
      links: distinct(listOf(links).map(textOf)).filter(mayLinkTo).slice(0, 5),
    },
    confidence: Math.min(1, Math.max(0, numberOf(reply.confidence) ?? 0.2)),
  }
}

/** The first JSON object in a reply, even amid thoughts and prose; empty if there is none. */
export function objectInReply(reply: string): Fields {
  const text = reply.slice(0, LONGEST_REPLY).replace(/<think>.*?<\/think>/gis, '')
  for (let start = text.indexOf('{'); start >= 0; ) {
    const end = endOfBraces(text, start)
    const value = jsonOf(text.slice(start, end))
    if (isRecord(value)) return value
    start = text.indexOf('{', end)
  }
  return {}
}

export const firstWords = (value: unknown, count: number): string =>
  cleaned(value, 4000).trim().split(' ', count).join(' ')

function cleaned(value: unknown, longest: number): string {
  const line = textOf(value)
    .replace(/[\p{Cc}\s]+/gu, ' ')
    .trim()
  return [...line].slice(0, longest).join('')
}

const distinct = (texts: string[]): string[] => [...new Set(texts)].filter(Boolean)

/** The position after the matching closing brace, or the end of the text. */
function endOfBraces(text: string, start: number): number {
  let depth = 0
  for (const { 0: token, index } of text.slice(start).matchAll(/"(?:\\.|[^"\\])*"?|[{}]/gs)) {
    if (token === '{') depth++
    if (token === '}' && --depth === 0) return start + index + 1
  }
  return text.length
}
