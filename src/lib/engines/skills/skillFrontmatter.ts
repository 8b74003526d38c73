/** What a manifest says of itself. Other programs' skills are listed too, so this forgives more than our own files need. */

import { readFileStart } from '../../base/files/readFilePrefix'
import { compactInlineText } from '../../base/text/plainText'

const CHARS_EXAMINED = 8192
const MOST_BYTES_PER_CHAR = 3
const CHARS_FOR_BARE_KEYS = 512
const SHORTEST_BODY_LINE = 24
const LONGEST_DESCRIPTION = 220

const FRONT_MATTER = /^---\s*\n([\s\S]*?)\n---/
const HEADING = /^#+\s+/

export async function skillFrontmatter(path: string): Promise<{ name: string; description: string }> {
  const start = await readFileStart(path, CHARS_EXAMINED * MOST_BYTES_PER_CHAR).then(String, () => '')
  const text = start.slice(0, CHARS_EXAMINED)
  const [whole = '', keys = text.slice(0, CHARS_FOR_BARE_KEYS)] = FRONT_MATTER.exec(text) ?? []
  const description = valueOfKey(keys, 'description') || bodyDescription(text.slice(whole.length))
  return {
    name: valueOfKey(keys, 'name').toLowerCase(),
    description: compactInlineText(description, LONGEST_DESCRIPTION),
  }
}

/** The value may begin on the next line, also behind YAML's `>` or `|`. */
function valueOfKey(keys: string, key: string): string {
  const [, value = ''] = new RegExp(`^${key}:(?:[ \\t]*[|>][+-]?[ \\t]*$)?\\s*(.*)`, 'm').exec(keys) ?? []
  return value
    .trim()
    .replace(/^(["'])(.*)\1$/, '$2')
    .replace(/\\(["'])/g, '$1')
}

/** The first line that says something, else the first heading. */
function bodyDescription(body: string): string {
  const lines = body.split('\n').map(line => line.trim())
  const sentence = lines
    .filter(line => !line.startsWith('```') && !HEADING.test(line))
    .map(withoutMarkup)
    .find(line => line.length >= SHORTEST_BODY_LINE)
  return sentence ?? lines.find(line => HEADING.test(line))?.replace(HEADING, '') ?? ''
}

const withoutMarkup = (line: string) =>
  line
    .replace(/^[-*] /, '')
    .replace(/`([^`]+)`/g, '$1')
    .replace(/\[([^\]]+)\]\([^)]*\)/g, '$1')
