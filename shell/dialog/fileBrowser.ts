/**
 * The shell's own file chooser, for desktops that have none. The main process reads the folders; the window shows one
 * folder at a time and reports what the person does there.
 */
import { access, mkdir, readdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, extname, join, resolve } from 'node:path'
import type { DialogWindow, FormAnswer } from './dialogWindow'
import { type Entry, folderForm, newFolderForm } from './fileForms'
import { type FileQuestion, isFolder } from './fileQuestion'
import { messageForm } from './messageForm'

/** What the window currently shows. */
export interface Place {
  folder: string
  /** The name for a new file. */
  name: string
  /** The index of the selected filter in `question.filters`. */
  filter: number
  problem: string
}

/** The chosen paths, or what changes in the window. */
type Step = string[] | Partial<Place>

/** Returns the chosen paths. Empty if the person cancelled. */
export async function browseFiles(
  { ask }: Pick<DialogWindow, 'ask'>,
  question: FileQuestion,
): Promise<string[]> {
  const { choose } = question
  let place: Place = { folder: homedir(), name: question.name, filter: 0, problem: '' }
  place = { ...place, ...(await goTo(question.folder)) }

  for (;;) {
    const entries = await readFolder(place.folder, isOffered)
    const answer = await ask(folderForm(question, place, entries))
    if (!answer || answer.pressed === 'cancel') return []
    const step = await act(answer)
    if (Array.isArray(step)) return step
    place = { ...place, name: answer.fields.get('name') ?? '', problem: '', ...step }
  }

  function isOffered(fileName: string): boolean {
    const { extensions } = question.filters[place.filter] ?? { extensions: ['*'] }
    const extension = extname(fileName).slice(1).toLowerCase()
    return choose !== 'folder' && (extensions.includes('*') || extensions.includes(extension))
  }

  async function act({ pressed, fields }: FormAnswer): Promise<Step> {
    const selected = fields.getAll('entry').map(name => join(place.folder, name))
    const typed = resolve(place.folder, fields.get('path')!.replace(/^~(?=$|[/\\])/, homedir()))
    switch (pressed) {
      case 'up':
        return goTo(dirname(place.folder))
      case 'home':
        return goTo(homedir())
      case 'filter':
        return { filter: Number(fields.get('filter')) }
      case 'new folder':
        return makeFolder()
      case 'path':
        return (await isFolder(typed)) ? goTo(typed) : take([typed])
      case 'entry':
        if (!selected[0]) return {}
        return (await isFolder(selected[0])) ? goTo(selected[0]) : take(selected)
      default:
        if (typed !== place.folder) return take([typed])
        if (choose === 'new file') return take([join(place.folder, fields.get('name')!)])
        return take(selected)
    }
  }

  async function goTo(folder: string): Promise<Partial<Place>> {
    try {
      await readdir(folder)
      return { folder }
    } catch {
      return { problem: `“${folder}” can’t be opened.` }
    }
  }

  async function take(paths: string[]): Promise<Step> {
    const [first] = paths
    if (first === undefined) return choose === 'folder' ? [place.folder] : { problem: 'Choose a file first.' }
    const folders = await Promise.all(paths.map(isFolder))
    if (choose === 'folder') return folders.every(Boolean) ? paths : { problem: `“${first}” is no folder.` }
    const inside = paths[folders.indexOf(true)]
    if (inside) return goTo(inside)
    const isThere = await exists(first)
    if (choose === 'file') return isThere ? paths : { problem: `“${first}” doesn’t exist.` }
    return isThere && !(await mayReplace(first)) ? {} : paths
  }

  async function mayReplace(path: string): Promise<boolean> {
    const message = `“${basename(path)}” is already there. Replace it?`
    const answer = await ask(messageForm({ message, buttons: ['Replace', 'Cancel'], defaultId: 1 }))
    return answer?.pressed === '0'
  }

  async function makeFolder(): Promise<Step> {
    const answer = await ask(newFolderForm())
    const name = answer?.fields.get('name')?.trim()
    if (!name || answer?.pressed === 'cancel') return {}
    const folder = join(place.folder, name)
    try {
      await mkdir(folder)
      return { folder }
    } catch (error) {
      return { problem: `The folder couldn’t be made: ${(error as Error).message}` }
    }
  }
}

/**
 * Returns a folder's entries, folders first. If the folder has been deleted meanwhile, it shows as empty, and the
 * person goes on from there.
 */
async function readFolder(folder: string, isOffered: (fileName: string) => boolean): Promise<Entry[]> {
  const found = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const visible = found.filter(({ name }) => !name.startsWith('.'))
  const entries = await Promise.all(
    visible.map(async entry => ({
      name: entry.name,
      isFolder: entry.isDirectory() || (entry.isSymbolicLink() && (await isFolder(join(folder, entry.name)))),
    })),
  )
  const alphabet = new Intl.Collator(undefined, { numeric: true })
  return entries
    .filter(({ name, isFolder }) => isFolder || isOffered(name))
    .sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || alphabet.compare(a.name, b.name))
}

const exists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  )
