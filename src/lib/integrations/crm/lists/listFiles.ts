/** The saved lists on disk: `<crm>/views/<slug>.json`. */
import { mkdir, open, readdir, readFile, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { codeOf } from '../../../base/errors'
import { readsOutside } from '../../../base/files/outside'
import type { StatusList } from '../statuses'
import { type CrmView, type SavedList, slugify, validateView } from './savedList'

export const CRM_VIEWS_DIR = 'views'
const VIEW_MAX_FILES = 200
const VIEW_MAX_BYTES = 65_536
const MOST_NAMESAKES = 99

/** `invalid` names each invalid file, with the reason. */
export async function loadCrmViewFiles(repo: string, statuses?: StatusList) {
  const folder = join(repo, CRM_VIEWS_DIR)
  // If the folder is missing, the starter lists remain.
  const names = await readdir(folder).catch(() => [])
  const files = names.filter(name => name.endsWith('.json')).sort()
  const read = await Promise.all(files.slice(0, VIEW_MAX_FILES).map(name => readList(folder, name, statuses)))
  return {
    views: read.filter(list => typeof list !== 'string'),
    invalid: read.filter(list => typeof list === 'string'),
  }
}

/** Uses the first free slug and returns it. Never replaces a file. */
export async function saveNewList(folder: string, view: CrmView): Promise<string> {
  await mkdir(folder, { recursive: true })
  const base = slugify(view.name) || 'list'
  for (let number = 1; ; number++) {
    // Leaves room for the number, as slugs are cut when they are read.
    const slug = number === 1 ? base : `${slugify(base.slice(0, 59 - `${number}`.length))}-${number}`
    try {
      await createFile(join(folder, `${slug}.json`), `${JSON.stringify(view, null, 2)}\n`)
      return slug
    } catch (error) {
      if (codeOf(error) !== 'EEXIST' || number === MOST_NAMESAKES) throw error
    }
  }
}

async function readList(folder: string, name: string, statuses?: StatusList): Promise<SavedList | string> {
  const slug = slugify(name.slice(0, -'.json'.length))
  try {
    const path = join(folder, name)
    const file = await stat(path)
    if (!file.isFile() || file.size > VIEW_MAX_BYTES || !slug || (await readsOutside(path, folder)))
      return name
    const { view, error } = validateView(JSON.parse(await readFile(path, 'utf8')), statuses)
    return view ? { ...view, slug, source: 'file' } : `${name} (${error})`
  } catch {
    return `${name} (not valid JSON)`
  }
}

async function createFile(path: string, text: string): Promise<void> {
  const file = await open(path, 'wx')
  try {
    await file.writeFile(text)
  } catch (error) {
    await rm(path, { force: true })
    throw error
  } finally {
    await file.close()
  }
}
