/** Pieces of work from a member's own mission, for when all that the wake offers has been set aside. */
import { uniqueTargets } from './targetRotation'

const MOST_TARGETS = 6
const MISSION_HEADING = /\b(north star|focus|jobs)\b/i
const LIST_MARKER = /^([-*+]|\d+[.)])\s+/

export function missionTargetsFromText(mission: string): string[] {
  const sections = mission.split(/^#{2,3}[ \t]+/m).slice(1)
  const lines = sections.flatMap(section => {
    const [heading = '', ...body] = section.split(/\r?\n/)
    return MISSION_HEADING.test(heading) ? piecesOf(body) : []
  })
  const plain = lines.map(line => line.replace(LIST_MARKER, '').replace(/\*\*|__|<!--.*?-->/g, ''))
  return uniqueTargets(plain).slice(0, MOST_TARGETS)
}

/** A section's list items, else its first two paragraphs. */
function piecesOf(lines: string[]): string[] {
  const items = lines.filter(line => LIST_MARKER.test(line))
  if (items.length > 0) return items
  const text = lines.map(line => line.trim().replace(/^<!--((?!-->).)*-->$/, '')).join('\n')
  return text
    .trim()
    .split(/\n{2,}/, 2)
    .map(paragraph => paragraph.replaceAll('\n', ' '))
}
