/**
 * A member without a north star can't choose goals. This gives it one where its own files already state a purpose, and
 * never replaces what a person wrote. It only decides: the caller reads and writes the files.
 */
import { cleanText } from '../roster/cleanFields'
import { withCommentsBlanked } from '../roster/memberLines'
import { memberMissionMarkdown } from './memberScaffold'

export interface MissionRepair {
  /** With `heading` and `create`, `text` is the file to write. */
  action: 'ok' | 'heading' | 'create' | 'none'
  text: string
  northStar: string
}

const NORTH_STAR = /^##[ \t]+north star\s*$/i
const PLACEHOLDER = /define why.* exists/i
const LIST_MARKER = /^[-*]\s+/

export function repairMemberMission(files: {
  missionText: string | null
  memberText: string
  slug: string
}): MissionRepair {
  const text = files.missionText ?? ''
  const northStar = northStarOf(text)
  if (northStar) return { action: 'ok', text, northStar }
  const paragraph = firstParagraph(text)
  const mayReplace = !paragraph || PLACEHOLDER.test(text)
  const repair =
    withHeading(text, paragraph) ?? (mayReplace ? fromProfile(files.memberText, files.slug) : null)
  return repair ?? { action: 'none', text, northStar: '' }
}

/** As the command-line tool finds it; empty when there is none. */
export function northStarOf(missionText: string): string {
  const lines = missionText.split('\n')
  const heading = lines.findIndex(line => NORTH_STAR.test(line))
  for (const written of heading < 0 ? [] : lines.slice(heading + 1)) {
    if (/^#{1,2}\s/.test(written)) break
    const line = written.replace(LIST_MARKER, '').trim()
    if (line && !line.startsWith('<!--')) return PLACEHOLDER.test(line) ? '' : line
  }
  return ''
}

/** More lenient than the roster's reading: keys in any case, and blanks after the opening mark. */
export function frontmatterOf(memberText: string): Record<string, string | undefined> {
  const block = /^---[ \t]*\r?\n([\s\S]*?)\n---/.exec(memberText)?.[1] ?? ''
  return Object.fromEntries(
    Array.from(block.matchAll(/^([a-z][\w-]*):(.*)$/gim), ([, key = '', value = '']) => [
      key.toLowerCase(),
      value.trim().replace(/^(["'])(.*)\1$/, '$2'),
    ]),
  )
}

function withHeading(text: string, paragraph: string): MissionRepair | null {
  if (!paragraph || PLACEHOLDER.test(paragraph)) return null
  const lines = text.split('\n')
  const start = withCommentsBlanked(text).findIndex(isProse)
  if (start < 0 || lines.slice(0, start).some(line => NORTH_STAR.test(line))) return null
  lines.splice(start, 0, '## North Star', '')
  return { action: 'heading', text: lines.join('\n'), northStar: paragraph }
}

function fromProfile(memberText: string, slug: string): MissionRepair | null {
  const { description, role, persona, name } = frontmatterOf(memberText)
  const mission = cleanText(description || role)
  if (!mission || PLACEHOLDER.test(mission)) return null
  const contract = {
    name: persona || name || slug,
    role,
    mission,
    proof: 'a saved change, a passing check, or a written finding someone can open',
    stopRule: 'the next step needs a decision, money, or access only a person can give',
  }
  return { action: 'create', text: `${memberMissionMarkdown(contract, slug)}\n`, northStar: mission }
}

function firstParagraph(text: string): string {
  const paragraph: string[] = []
  for (const written of text.replace(/<!--[\s\S]*?-->/g, '').split('\n')) {
    const line = written.trim()
    if (isProse(line)) paragraph.push(line.replace(LIST_MARKER, ''))
    else if (paragraph.length > 0) break
  }
  return cleanText(paragraph.join(' '))
}

const isProse = (line: string) => line !== '' && !line.startsWith('#')
