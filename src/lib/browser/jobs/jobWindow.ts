/**
 * The visible window of a job, in which the person also signs in once for later jobs. It doesn't browse itself: the
 * job's browser drives its site through a host.
 */
import { AGENT_BROWSER_PARTITION, type AgentHost } from '../agent/hostWindow'
import { openStripWindow, type StripWindow, type StripWindowShell } from '../stripWindow'

const BANNER_HEIGHT = 44
const STOP_TITLE = 'nuvro-stop'
const DONE_TITLE = 'nuvro-done'

export interface JobWindowNeeds {
  shell: StripWindowShell
  focusedWindow(): { focus(): void } | null
  onStop(via: 'banner' | 'window_close'): void
}

interface Opened extends StripWindow {
  mode: 'job' | 'signin'
}

export type BrowserJobWindow = ReturnType<typeof createBrowserJobWindow>

export function createBrowserJobWindow({ shell, focusedWindow, onStop }: JobWindowNeeds) {
  let current: Opened | undefined
  /** A closing window takes a moment, and its pages still count as a browser's until then. */
  const pages = new WeakSet<object>()

  function open(mode: Opened['mode']): Opened {
    const strip = openStripWindow(shell, {
      window: { width: 1200, height: 860, minWidth: 640, minHeight: 420, title: 'Nuvro browser' },
      stripHeight: BANNER_HEIGHT,
      site: { partition: AGENT_BROWSER_PARTITION, backgroundThrottling: false },
      onPress: { [STOP_TITLE]: () => onStop('banner'), [DONE_TITLE]: close },
    })
    const opened: Opened = { ...strip, mode }
    pages.add(opened.window.webContents).add(opened.site)
    opened.window.on('closed', () => {
      if (current !== opened) return
      forget(opened)
      if (opened.mode === 'job') onStop('window_close')
    })
    return opened
  }

  function inMode(mode: Opened['mode']): Opened {
    current ??= open(mode)
    current.mode = mode
    return current
  }

  function forget(opened: Opened): void {
    if (current === opened) current = undefined
  }

  function destroy(opened: Opened): void {
    forget(opened)
    opened.window.destroy()
  }

  /** Doesn't count as stopping the job. */
  function close(): void {
    if (current) destroy(current)
  }

  return {
    showJob(host: string): void {
      // A new window takes the focus, though the person may be typing elsewhere.
      const inUse = current ? null : focusedWindow()
      const { window, showStrip } = inMode('job')
      const text = `Nuvro is browsing ${host} for your text`
      window.setTitle(text)
      void showStrip({
        text,
        isActive: true,
        buttons: [{ id: STOP_TITLE, label: 'Stop', look: 'danger' }],
      }).then(() => inUse?.focus())
    },

    showSignIn(siteName: string): void {
      const { window, showStrip } = inMode('signin')
      const text = `Sign in to ${siteName} here once. Nuvro uses this login when you ask it to browse from a text.`
      window.setTitle(`Sign in to ${siteName} for Nuvro`)
      void showStrip({ text, isActive: true, buttons: [{ id: DONE_TITLE, label: 'Done' }] }).then(
        () => window.isDestroyed() || window.show(),
      )
    },

    /** Opens no window: a step that outlives its job must fail. */
    getHost(): AgentHost {
      const opened = current
      if (!opened) throw new Error('The Nuvro browser window is closed.')
      return {
        webContents: opened.site,
        isDestroyed: () => current !== opened || opened.site.isDestroyed(),
        destroy: () => destroy(opened),
      }
    },

    close,
    isBusy: (): boolean => current?.mode === 'signin',
    ownsWebContents: (page: object): boolean => pages.has(page),
  }
}
