import type { Place } from './fileBrowser'
import type { FileQuestion } from './fileQuestion'
import { type Html, html } from './html'

export interface Entry {
  name: string
  isFolder: boolean
}

export function folderForm(question: FileQuestion, place: Place, entries: Entry[]): Html {
  const { choose, several, mayCreateFolder, buttonLabel, filters } = question
  const named = choose === 'new file'
  return html`<form class="files">
    <nav>
      <button value="up">Up</button>
      <button value="home">Home</button>
      <input name="path" value="${place.folder}" aria-label="Folder">
    </nav>
    ${place.problem && html`<p role="alert">${place.problem}</p>`}
    <select name="entry" size="2" aria-label="Files and folders"${several && html` multiple`}${!named && html` data-first`}>
      ${entries.map(({ name, isFolder }) => html`<option${isFolder && html` class="folder"`} value="${name}">${name}</option>`)}
      ${entries.length === 0 && html`<option disabled>${choose === 'folder' ? 'No folders here' : 'No files here'}</option>`}
    </select>
    ${named && html`<label>Name <input name="name" value="${place.name}" data-first></label>`}
    <footer>
      ${mayCreateFolder && html`<button value="new folder">New folder</button>`}
      ${filters.length > 1 && filterChoice(question, place)}
      <span></span>
      <button value="cancel">Cancel</button>
      <button value="choose" class="default">${buttonLabel}</button>
    </footer>
  </form>`
}

/** Selecting another filter submits the form at once. */
const filterChoice = ({ filters }: FileQuestion, { filter }: Place): Html =>
  html`<select name="filter" data-answers aria-label="Kind of file">${filters.map(
    ({ name }, index) =>
      html`<option value="${index}"${index === filter && html` selected`}>${name}</option>`,
  )}</select>`

export const newFolderForm = (): Html =>
  html`<form>
    <h1>New folder</h1>
    <label>Name <input name="name" data-first></label>
    <footer>
      <button value="cancel">Cancel</button>
      <button value="create" class="default">Create</button>
    </footer>
  </form>`
