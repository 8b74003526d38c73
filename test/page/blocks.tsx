/** Runs in a page: the editor with the application's own bridge, and what an export makes of its text. */
import { renderDocument } from '../../src/renderer/docs/export/renderDocument'
import { editor } from './editor'

const { tarquen } = window as unknown as { tarquen: object }
Object.assign(editor.bridge, tarquen)

Object.assign(editor, {
  async exported() {
    const root = document.querySelector<HTMLElement>('.docs-editor-surface')!
    return (await renderDocument(root, 'a.md', { rasterize: false })).html
  },
})
