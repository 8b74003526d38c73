/** The apps pack: a folder for each app, with its manifest and perhaps a seed screen. Never cached. */
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { AppDescriptor, AppExperience } from '../../types'
import { readTextOrEmpty } from '../base/files/fileProbes'
import { jsonOf } from '../base/json/json'
import { normalizeExperience } from './screen/normalizeExperience'
import { textForm } from './screen/rawValues'

export const defaultPackRoot = (appFolder: string, env: NodeJS.ProcessEnv): string =>
  env.NUVRO_APPS_PACK || join(appFolder, 'nuvro', 'apps-pack')

/** The apps for the desktop. Leaves out unreadable ones; without a pack it is empty. */
export async function loadAppCatalog(packRoot: string): Promise<AppDescriptor[]> {
  // The YAML reader is loaded on first use.
  const { parseAppManifest, toAppDescriptor } = await import('./appManifest')
  const folder = join(packRoot, 'apps')
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const apps = await Promise.all(
    entries
      .filter(entry => entry.isDirectory())
      .map(async ({ name }) =>
        toAppDescriptor(parseAppManifest(await readTextOrEmpty(join(folder, name, 'APP.md'))), name),
      ),
  )
  return apps.flatMap(app => (app?.surfaces.includes('desktop') ? app : [])).sort(byName)
}

export async function loadAppExperience(packRoot: string, slug: unknown): Promise<AppExperience | null> {
  const folder = cleanSlug(slug)
  if (!folder) return null
  return normalizeExperience(jsonOf(await readTextOrEmpty(join(packRoot, 'apps', folder, 'experience.json'))))
}

export const cleanSlug = (slug: unknown): string => textForm(slug).replace(/[^a-z\d-]/gi, '')

export const byName = (one: AppDescriptor, other: AppDescriptor): number => one.name.localeCompare(other.name)
