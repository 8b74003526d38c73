/** An app's `APP.md`. */
import { parse } from 'yaml'
import type { AppDescriptor } from '../../types'
import { type Fields, listOf } from '../base/json/fields'
import { isRecord } from '../base/json/json'
import { textForm, accentOf as textOrNull } from './screen/rawValues'

/** The front matter, plus the body as `instructions`. The command-line tool applies the same rules to these files. */
export function parseAppManifest(text: string): Fields | null {
  const [, frontMatter, body = ''] = /^---\n(.*?)\n---(.*)$/s.exec(text) ?? []
  if (!frontMatter) return null
  try {
    const fields: unknown = parse(frontMatter, { logLevel: 'error' })
    return isRecord(fields) ? { ...fields, instructions: body.trim() } : null
  } catch {
    return null
  }
}

export function toAppDescriptor(manifest: Fields | null, folderName: string): AppDescriptor | null {
  if (!manifest) return null
  return {
    slug: textForm(manifest.slug || folderName),
    name: textForm(manifest.name || folderName),
    description: textForm(manifest.description || ''),
    icon: textOrNull(manifest.icon),
    accent: textOrNull(manifest.accent),
    render: textForm(manifest.render || 'none'),
    surfaces: listOf(manifest.surfaces),
    capabilities: listOf(manifest.capabilities),
    profile: textOrNull(manifest.profile),
    connector: textOrNull(manifest.connector),
    native: textOrNull(manifest.native),
    stage: manifest.stage === 'experimental' ? 'experimental' : 'stable',
    instructions: textForm(manifest.instructions),
    metered: Boolean(manifest.metered),
    pricing: isRecord(manifest.credit_cost) ? (manifest.credit_cost as Record<string, number>) : null,
  }
}
