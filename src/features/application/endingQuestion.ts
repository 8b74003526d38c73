/** Asks before the person ends what is running: with a window, with the whole application, or for an update. */
import type { RunningThing, RunningWork } from '../../lib/application/requests/runningWork'
import type { QuestionDialog } from '../../lib/security/allowOnce'
import type { PageWindow } from '../../lib/security/pages'

const QUESTIONS = {
  'close window': { message: 'Close this window?', yes: 'Close window' },
  quit: { message: 'Quit Nuvro?', yes: 'Quit' },
  update: { message: 'Restart to update?', yes: 'Restart' },
}

interface Preventable {
  preventDefault(): void
}

export interface ClosableWindow extends PageWindow {
  on(event: 'close', listener: (event: Preventable) => void): unknown
  close(): void
}

export interface EndingQuestionNeeds<Window> {
  app: {
    on(event: 'before-quit', listener: () => void): unknown
    on(event: 'quit-chosen', listener: (event: Preventable) => void): unknown
    quit(): void
  }
  platform: NodeJS.Platform
  dialog: QuestionDialog<Window>
  runningWork: Pick<RunningWork, 'list'>
  openWindows: () => readonly Window[]
}

export type EndingQuestion<Window> = ReturnType<typeof createEndingQuestion<Window & ClosableWindow>>

export function createEndingQuestion<Window extends ClosableWindow>({
  app,
  platform,
  dialog,
  runningWork,
  openWindows,
}: EndingQuestionNeeds<Window>) {
  const settled = new WeakSet<Window>()
  const asking = new WeakSet<Window>()
  /** Once a quit has begun, nobody is asked about it. */
  let isLeaving = false

  app.on('before-quit', () => {
    isLeaving = true
  })
  app.on('quit-chosen', event => {
    const window = openWindows()[0]
    if (!window || isLeaving) return
    event.preventDefault()
    void mayEnd(window, 'quit').then(may => may && app.quit())
  })

  /** True when nothing is running, or the person agrees to lose it. A question that can't be shown is a no. */
  async function mayEnd(window: Window, ending: keyof typeof QUESTIONS): Promise<boolean> {
    const running = await runningWork.list()
    const ends = ending === 'close window' ? running.filter(isOf(window)) : running
    if (ends.length === 0) return true
    // A second press gets no second question.
    if (asking.has(window)) return false
    asking.add(window)
    const { message, yes } = QUESTIONS[ending]
    const { response } = await dialog
      .showMessageBox(window, {
        type: 'question',
        title: message,
        message,
        detail: `This ends:\n${ends.map(({ what }) => `• ${what}`).join('\n')}`,
        buttons: [yes, 'Cancel'],
        defaultId: 1,
        cancelId: 1,
        noLink: true,
      })
      .catch(() => ({ response: 1 }))
      .finally(() => asking.delete(window))
    return response === 0
  }

  async function closeIfAllowed(window: Window): Promise<void> {
    const isLast = openWindows().every(other => other === window)
    const may = await mayEnd(window, isLast && platform !== 'darwin' ? 'quit' : 'close window')
    if (!may || window.isDestroyed()) return
    settled.add(window)
    window.close()
  }

  return {
    mayEnd,

    watch(window: Window): void {
      window.on('close', event => {
        if (isLeaving || settled.has(window)) return
        event.preventDefault()
        void closeIfAllowed(window)
      })
    },
  }
}

const isOf =
  ({ webContents }: PageWindow) =>
  ({ pageId }: RunningThing): boolean =>
    pageId === webContents.id
