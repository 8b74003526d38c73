/**
 * The person's own apps, their entries, and each window's open app, all by project. A receipt has the digests of an
 * app's two files: if either has changed, the app doesn't open.
 */

import { mkdir, readdir, rm } from 'node:fs/promises'
import { dirname, join, resolve as resolvePath } from 'node:path'
import type { AppDescriptor, LocalAppRow, LocalAppSchema, Outcome } from '../../../types'
import { refuse } from '../../base/answers'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { ifMissing } from '../../base/errors'
import { readJsonStrict } from '../../base/files/strictJson'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { type Fields, recordOf, textOf } from '../../base/json/fields'
import { sha256 } from '../../base/sha256'
import {
  type ArtifactTexts,
  checkedSlug,
  MANIFEST_FILE,
  readArtifact,
  readArtifactFile,
  SCHEMA_FILE,
  validateArtifact,
} from './artifact'
import { changedRows, isRow, type RowChange } from './rows'

const RECEIPT_FILE = 'receipt.json'

export interface AppAddress {
  projectPath: string
  slug: string
}

/** The run that built an app, and the reviewed commit. */
export interface ReviewedBuild {
  runId: string
  commit: string
}

export interface ResolvedApp {
  app: AppDescriptor
  schema: LocalAppSchema
  receipt: Fields
}

export type LocalCatalog = ReturnType<typeof createLocalCatalog>

export function createLocalCatalog(root: string) {
  const inTurn = createKeyedQueue()
  const appsFolder = (projectPath: string) => join(root, 'artifacts', scopeOf(projectPath))
  const appFolder = (projectPath: string, slug: string) => join(appsFolder(projectPath), checkedSlug(slug))
  const dataFile = (projectPath: string, slug: string) =>
    join(root, 'data', scopeOf(projectPath), `${checkedSlug(slug)}.json`)
  const navigationFile = (slot: number, projectPath: string) =>
    join(root, 'navigation', `${slot}-${scopeOf(projectPath)}.json`)

  async function install({
    projectPath,
    slug,
    runId,
    commit,
    ...texts
  }: AppAddress & ReviewedBuild & ArtifactTexts) {
    validateArtifact(texts.manifest, texts.schema, slug)
    if (!isReviewedBuild({ runId, commit }, slug)) throw new Error('The app lacks an exact merged candidate.')
    await writeArtifact(appFolder(projectPath, slug), texts, { runId, commit })
  }

  async function installGenerated({ projectPath, slug, ...texts }: AppAddress & ArtifactTexts) {
    validateArtifact(texts.manifest, texts.schema, slug)
    const folder = appFolder(projectPath, slug)
    await mkdir(dirname(folder), { recursive: true })
    // Fails if the app exists already.
    await mkdir(folder)
    try {
      await writeArtifact(folder, texts, { source: 'generated', slug })
    } catch (error) {
      await rm(folder, { recursive: true, force: true })
      throw error
    }
  }

  /** With `expected`, only exactly that build opens, and never a generated app in its place. */
  async function resolve(
    projectPath: string,
    slug: string,
    expected: Partial<ReviewedBuild> = {},
  ): Promise<Outcome<ResolvedApp>> {
    try {
      const folder = appFolder(projectPath, slug)
      const texts = await readArtifact(folder)
      const receipt = recordOf(JSON.parse(await readArtifactFile(join(folder, RECEIPT_FILE))))
      const isGenerated =
        receipt.source === 'generated' && receipt.slug === slug && !expected.commit && !expected.runId
      const isAsPinned = Object.entries({ ...hashesOf(texts), ...expected }).every(
        ([name, value]) => !value || receipt[name] === value,
      )
      if (isAsPinned && (isGenerated || isReviewedBuild(receipt, slug)))
        return { ok: true, ...validateArtifact(texts.manifest, texts.schema, slug), receipt }
    } catch {
      // All errors have the same answer.
    }
    return refuse('This app is missing or has changed. It cannot be opened.')
  }

  async function list(projectPath: string): Promise<AppDescriptor[]> {
    const apps: AppDescriptor[] = []
    const slugs = projectPath && (await readdir(appsFolder(projectPath)).catch(ifMissing))
    for (const slug of slugs || []) {
      const resolved = await resolve(projectPath, slug)
      if (resolved.ok) apps.push(resolved.app)
    }
    return apps
  }

  async function readData(
    projectPath: string,
    slug: string,
  ): Promise<Outcome<ResolvedApp & { rows: LocalAppRow[] }>> {
    const resolved = await resolve(projectPath, slug)
    if (!resolved.ok) return resolved
    const stored = await readJsonStrict(dataFile(projectPath, slug))
    const rows = stored.ok && (stored.missing ? [] : stored.json)
    return Array.isArray(rows) && rows.every(isRow)
      ? { ...resolved, rows }
      : refuse('Your saved entries could not be read. They have been preserved.')
  }

  /** Rejects only if writing fails. */
  const mutate = ({ projectPath, slug, ...change }: AppAddress & RowChange) =>
    inTurn(`${scopeOf(projectPath)}/${slug}`, async () => {
      const data = await readData(projectPath, slug)
      if (!data.ok) return data
      const changed = changedRows(data.schema, data.rows, change)
      if (changed.ok) await writePrivate(dataFile(projectPath, slug), JSON.stringify(changed.rows))
      return changed
    })

  async function readNavigation(slot: number, projectPath: string) {
    const stored = await readJsonStrict(navigationFile(slot, projectPath))
    const { active, slug } = recordOf(stored.ok && stored.json)
    return { active: active === true, slug: typeof slug === 'string' ? slug : null }
  }

  function saveNavigation(slot: number, projectPath: string, state: unknown): Promise<void> {
    const { active, slug } = recordOf(state)
    const place = { active: active === true, slug: /^[a-z\d-]+$/.test(textOf(slug)) ? slug : null }
    return writePrivate(navigationFile(slot, projectPath), JSON.stringify(place))
  }

  return { install, installGenerated, resolve, list, readData, mutate, readNavigation, saveNavigation }
}

const isReviewedBuild = ({ runId, commit }: Fields, slug: string): boolean =>
  /^[\da-f]{40,64}$/.test(textOf(commit)) && slug === `app-${textOf(runId).replace(/^problem-/, '')}`

/** Writes the receipt last, so that an incomplete app doesn't open. */
async function writeArtifact(folder: string, texts: ArtifactTexts, origin: Fields): Promise<void> {
  await writePrivate(join(folder, MANIFEST_FILE), texts.manifest)
  await writePrivate(join(folder, SCHEMA_FILE), texts.schema)
  await writePrivate(join(folder, RECEIPT_FILE), JSON.stringify({ ...origin, ...hashesOf(texts) }))
}

async function writePrivate(file: string, text: string): Promise<void> {
  await mkdir(dirname(file), { recursive: true })
  await writeFileAtomic(file, text, { mode: 0o600, replaceLink: true })
}
const scopeOf = (projectPath: string) => sha256(resolvePath(projectPath))
const hashesOf = ({ manifest, schema }: ArtifactTexts) => ({
  manifestHash: sha256(manifest),
  schemaHash: sha256(schema),
})
