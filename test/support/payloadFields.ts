import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('../..', import.meta.url))
const table = sourceOf('bridge/members')
const declarations = `${table}\n${sourceOf('src/types')}`.split(/^(?=\w)/m)

/**
 * All fields in the payload of a bridge member, each with its fixed words, if any. Types are gone when a test runs, so
 * they are read from the text of the member's row and of the types that it names.
 */
export function payloadFields(member: string): Map<string, string[]> {
  const [, kind, rest = ''] = table.match(new RegExp(`^  '?${member}'?: (\\w+)<?([^]*)`, 'm'))!
  const fields = new Map<string, string[]>(kind === 'aboutFeed' ? [['source', []]] : [])
  for (const [, field, type] of withNamedTypes(firstTypeArgument(rest)).matchAll(FIELD)) {
    const words = [...type!.matchAll(/'([^']+)'/g)].map(([, word]) => word!)
    fields.set(field!, [...new Set([...(fields.get(field!) ?? []), ...words])])
  }
  return fields
}

const FIELD = /(\w+)\??:((?:\s*\|?\s*'[^']+')*)/g

function firstTypeArgument(text: string): string {
  let depth = 0
  for (const { 0: sign, index } of text.matchAll(/[<{[(,)\]}>]/g)) {
    if (sign !== ',') depth += '<{[('.includes(sign) ? 1 : -1
    if (depth < 0 || (depth === 0 && ',)'.includes(sign))) return text.slice(0, index)
  }
  return text
}

function withNamedTypes(type: string, levels = 3): string {
  if (levels === 0) return type
  const named = [...new Set(type.match(/\b[A-Z]\w+/g))].flatMap(name =>
    declarations.filter(text => new RegExp(`^(export )?(interface|type) ${name}\\b`).test(text)),
  )
  return `${type}\n${withNamedTypes(named.join('\n'), levels - 1)}`
}

function sourceOf(folder: string): string {
  return readdirSync(join(root, folder))
    .filter(file => /(?<!\.test)\.ts$/.test(file))
    .map(file => readFileSync(join(root, folder, file), 'utf8'))
    .join('\n')
    .replace(/\/\*[\s\S]*?\*\/|\/\/.*/g, '')
}
