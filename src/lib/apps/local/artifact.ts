/** The two files of a local app, and the check that both must pass, whatever their origin. */
import { lstat, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { AppDescriptor, LocalAppSchema } from '../../../types'
import { hasText, listOf, recordOf, textOf } from '../../base/json/fields'
import { parseAppManifest, toAppDescriptor } from '../appManifest'

export const MANIFEST_FILE = 'APP.md'
export const SCHEMA_FILE = 'local-app.json'
export const FIELD_KINDS = ['text', 'textarea', 'select'] as const

const PURPOSES = ['reading-list', 'notes', 'ideas', 'collection']
const MOST_FIELDS = 16
export const LARGEST_FILE = 256 * 1024

export interface ArtifactTexts {
  manifest: string
  schema: string
}

export function validateArtifact(
  manifestText: string,
  schemaText: string,
  slug: string,
): { app: AppDescriptor; schema: LocalAppSchema } {
  checkedSlug(slug)
  const manifest = parseAppManifest(manifestText) ?? {}
  const isLocal = manifest.render === 'local' && !manifest.native && !manifest.connector && !manifest.profile
  if (
    manifest.slug !== slug ||
    !hasText(manifest.name) ||
    !listOf(manifest.surfaces).includes('desktop') ||
    !isLocal
  )
    throw new Error('The build needs a local desktop app manifest.')
  return { app: toAppDescriptor(manifest, slug)!, schema: checkedSchema(JSON.parse(schemaText)) }
}

/** The unchanged files of an app that a run has built in a checkout, for comparison with the reviewed commit. */
export async function readCandidate(root: string, slug: string): Promise<ArtifactTexts> {
  const texts = await readArtifact(join(root, 'nuvro', 'apps-pack', 'apps', checkedSlug(slug)))
  validateArtifact(texts.manifest, texts.schema, slug)
  return texts
}

/** Every slug is checked here before it becomes part of a path. */
export function checkedSlug(slug: unknown): string {
  if (!/^app-[\da-f-]{36}$/.test(textOf(slug))) throw new Error('Invalid local app identifier.')
  return textOf(slug)
}

export async function readArtifact(folder: string): Promise<ArtifactTexts> {
  if (!(await lstat(folder)).isDirectory()) throw new Error('Invalid app directory.')
  return {
    manifest: await readArtifactFile(join(folder, MANIFEST_FILE)),
    schema: await readArtifactFile(join(folder, SCHEMA_FILE)),
  }
}

export async function readArtifactFile(file: string): Promise<string> {
  const status = await lstat(file).catch(() => undefined)
  if (!status?.isFile() || status.size > LARGEST_FILE)
    throw new Error('The local app artifact is unavailable.')
  return readFile(file, 'utf8')
}

function checkedSchema(raw: unknown): LocalAppSchema {
  const { version, purpose, title, fields: given } = recordOf(raw)
  const fields = listOf(given).map(recordOf)
  const hasFields = fields.length > 0 && fields.length <= MOST_FIELDS
  if (version !== 1 || !PURPOSES.includes(textOf(purpose)) || !hasText(title) || !hasFields)
    throw new Error('The app needs a usable local collection interface.')
  if (!fields.every(isField) || new Set(fields.map(({ name }) => name)).size < fields.length)
    throw new Error('The app has an invalid field.')
  const hasTitle = fields.some(({ kind, required }) => kind === 'text' && required)
  if (!hasTitle || (purpose === 'notes' && !fields.some(({ kind }) => kind === 'textarea')))
    throw new Error('The collection needs a required title and notes need a text body.')
  return raw as LocalAppSchema
}

const isField = ({ name, label, kind, options }: Record<string, unknown>): boolean =>
  /^(?!(constructor|prototype)$)[a-z][a-z\d_]{0,39}$/.test(textOf(name)) &&
  hasText(label) &&
  FIELD_KINDS.some(known => known === kind) &&
  (kind !== 'select' || (listOf(options).length > 0 && listOf(options).every(hasText)))
