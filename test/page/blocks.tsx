/** Runs in a page: the editor with the application's own bridge, and what an export does with its widgets. */
import {
  encodeWidgetsForExport,
  widgetLoaderCode,
} from '../../src/renderer/docs/editor/blocks/widgets/exportWidgets'
import { editor } from './editor'

const { tarquen } = window as unknown as { tarquen: object }
Object.assign(editor.bridge, tarquen)

Object.assign(editor, {
  exported() {
    const root = document.querySelector<HTMLElement>('.docs-editor-surface')!
    const copy = root.cloneNode(true) as HTMLElement
    encodeWidgetsForExport(root, copy)
    return `<article>${copy.innerHTML}</article><script>${widgetLoaderCode()}</script>`
  },
})
