/** Questions that the application asks outside of its pages. */
import { runningEngine } from '../startEngine'
import type { BrowserWindow } from '../window'
import { openDialogWindow } from './dialogWindow'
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

/** A dialog belongs to a window, or to none. */
type Asked<Options> = [options: Options] | [window: BrowserWindow | undefined, options: Options]

export const dialog = {
  async showMessageBox(...asked: Asked<MessageBoxOptions>): Promise<MessageBoxReturnValue> {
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

  /** For failures that nobody waits to see read. */
  showErrorBox(title: string, content: string): void {
    dialog.showMessageBox({ type: 'error', message: title, detail: content }).catch(() => {
      console.error(`${title}\n${content}`)
    })
  },
}

function parts<Options>(asked: Asked<Options>): [BrowserWindow | undefined, Options] {
  return asked.length === 2 ? asked : [undefined, asked[0]]
}

async function chooseFiles(parent: BrowserWindow | undefined, question: FileQuestion): Promise<string[]> {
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
