/** Dialogs that the application shows outside of its pages. */
import { runningEngine } from '../startEngine'
import type { BrowserWindow } from '../window'
import { type DialogParent, openDialogWindow } from './dialogWindow'
import { browseFiles } from './fileBrowser'
import {
  type FileQuestion,
  type OpenDialogOptions,
  type OpenDialogReturnValue,
  openQuestion,
  type SaveDialogOptions,
  type SaveDialogReturnValue,
  saveQuestion,
} from './fileQuestion'
import { askMessage, type MessageBoxOptions, type MessageBoxReturnValue } from './messageBox'
import { askSystem } from './systemChooser'

/** A dialog's arguments: the window it belongs to, if any, and the options. */
type Asked<Options, Parent = BrowserWindow> =
  [options: Options] | [window: Parent | undefined, options: Options]

export const dialog = {
  async showMessageBox(...asked: Asked<MessageBoxOptions, DialogParent>): Promise<MessageBoxReturnValue> {
    return askMessage(await runningEngine(), ...parts(asked))
  },

  async showOpenDialog(...asked: Asked<OpenDialogOptions>): Promise<OpenDialogReturnValue> {
    const [parent, options] = parts(asked)
    const filePaths = await chooseFiles(parent, await openQuestion(options))
    return { canceled: filePaths.length === 0, filePaths }
  },

  async showSaveDialog(...asked: Asked<SaveDialogOptions>): Promise<SaveDialogReturnValue> {
    const [parent, options] = parts(asked)
    const [filePath = ''] = await chooseFiles(parent, await saveQuestion(options))
    return { canceled: filePath === '', filePath }
  },

  /** Reports a failure without waiting until the person has read it. */
  showErrorBox(title: string, content: string): void {
    dialog.showMessageBox({ type: 'error', message: title, detail: content }).catch(() => {
      console.error(`${title}\n${content}`)
    })
  },
}

function parts<Options, Parent>(asked: Asked<Options, Parent>): [Parent | undefined, Options] {
  return asked.length === 2 ? asked : [undefined, asked[0]]
}

/** The windows in which a file chooser is open. */
const choosing = new Set<BrowserWindow>()

/** Opens a file chooser. A window has only one at a time: if the person clicks again, no second one opens. */
async function chooseFiles(parent: BrowserWindow | undefined, question: FileQuestion): Promise<string[]> {
  if (!parent) return openChooser(parent, question)
  if (choosing.has(parent)) return []
  choosing.add(parent)
  return openChooser(parent, question).finally(() => choosing.delete(parent))
}

async function openChooser(parent: BrowserWindow | undefined, question: FileQuestion): Promise<string[]> {
  const chosen = await askSystem(question)
  if (chosen) return chosen
  const engine = await runningEngine()
  const window = await openDialogWindow(engine, {
    title: question.title,
    size: { width: 640, height: 480 },
    parent,
  })
  const paths = await browseFiles(window, question)
  await window.close()
  return paths
}
