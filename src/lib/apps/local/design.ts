/** Turns a sentence into a local app's two files. The model only proposes a design: the files are written here. */
import { randomUUID } from 'node:crypto'
import { stringify } from 'yaml'
import type { LocalAppSchema } from '../../../types'
import { type Refusal, refuse } from '../../base/answers'
import { hasText, listOf, oneOf, recordOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { textForm } from '../screen/rawValues'
import { type ArtifactTexts, FIELD_KINDS, validateArtifact } from './artifact'

const REQUEST_MIN = 3
const REQUEST_MAX = 500
const MOST_FIELDS = 8
const MOST_OPTIONS = 8

export type LocalAppFiles = ({ ok: true; slug: string } & ArtifactTexts) | (Refusal & { unsupported?: true })

/** Empty if the request is too short. */
export function cleanRequest(request: unknown): string {
  const line = cleanLine(request, REQUEST_MAX)
  return line.length < REQUEST_MIN ? '' : line
}

export const buildLocalAppPrompt = (request: string): string =>
  `You design a small personal tracking app inside Nuvro. The person asked for:
${JSON.stringify(cleanRequest(request))}

The app is a list of entries that the person adds by hand. Each entry is a form with up to ${MOST_FIELDS} fields.
It can add, edit and archive entries. It cannot run timers, send reminders, call websites, read email, sync, calculate or run code.

Answer with ONLY one JSON object (no prose, no markdown fences) of shape {"name":str,"description":str,"title":str,"fields":[{"name":str,"label":str,"kind":"text"|"textarea"|"select","options":[str],"required":bool}]}
Rules:
- name: 1 to 3 words, shown on the app's tile.
- description: one plain sentence under 100 characters on what the app keeps track of.
- title: the heading above the list.
- Field names use lowercase letters, digits and underscores, and start with a letter.
- The first field is of kind "text" with required true, and names the entry.
- A status or category is a "select" with 2 to ${MOST_OPTIONS} short options. Other kinds carry no options.
- Longer notes use "textarea".
When the main point of the request is something a list cannot do (a timer, alarm, reminder, calculator, live data, or anything that acts on its own), do not offer a log of it instead.
In that case answer {"unsupported":"<one plain sentence on why, and what list you could make instead>"}`

export function buildLocalAppFiles(
  raw: unknown,
  { id = randomUUID() as string, request = '' } = {},
): LocalAppFiles {
  if (!isRecord(raw)) return refuse('The app design came back empty. Try describing it another way.')
  if (hasText(raw.unsupported)) return { ...refuse(cleanLine(raw.unsupported, 240)), unsupported: true }

  const slug = slugForId(id)
  const name = cleanLine(raw.name, 40)
  const description = cleanLine(raw.description, 140)
  const frontMatter = stringify(
    { slug, name, description, icon: 'list', render: 'local', surfaces: ['desktop'] },
    // The command-line tool may have an older YAML reader, which takes an unquoted "yes" for a boolean.
    { lineWidth: 0, compat: 'yaml-1.1' },
  )
  const manifest = `---\n${frontMatter}---\nBuilt in Nuvro from: ${cleanLine(request, 200) || name}\n`
  const schema = JSON.stringify({
    version: 1,
    purpose: 'collection',
    title: cleanLine(raw.title, 80) || name,
    fields: listOf(raw.fields).slice(0, MOST_FIELDS).map(cleanField),
  })
  try {
    validateArtifact(manifest, schema, slug)
    return { ok: true, slug, manifest, schema }
  } catch {
    return refuse('The app design did not pass the safety check. Try describing it another way.')
  }
}

const slugForId = (id: string) => `app-${id}`

function cleanField(raw: unknown, index: number): LocalAppSchema['fields'][number] {
  const { name, label, kind, options, required } = recordOf(raw)
  const field = {
    name: textForm(name)
      .toLowerCase()
      .replace(/\W/g, '_')
      .replace(/^[^a-z]+/, '')
      .slice(0, 40),
    label: cleanLine(label, 60),
  }
  // The first field is the entry's title.
  if (index === 0) return { ...field, kind: 'text', required: true }
  const choices = [...new Set(listOf(options).map(option => cleanLine(option, 40)))].filter(Boolean)
  const proposed = oneOf(FIELD_KINDS, kind) ?? 'text'
  return {
    ...field,
    kind: proposed === 'select' && choices.length === 0 ? 'text' : proposed,
    ...(proposed === 'select' && choices.length > 0 && { options: choices.slice(0, MOST_OPTIONS) }),
    ...(required === true && { required }),
  }
}

/** Trimmed again after the cut: saved values are trimmed, and would never equal an option that ends in a space. */
const cleanLine = (value: unknown, longest: number): string =>
  textForm(value)
    .replace(/[\p{Cc}\s]+/gu, ' ')
    .trim()
    .slice(0, longest)
    .trimEnd()
