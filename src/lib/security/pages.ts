/**
 * What the trust boundary needs to know of the shell's pages, frames and windows. The shell's own classes have
 * all of it and more; tests get by with a few plain objects.
 */
export interface PageFrame {
  readonly url: string
  readonly parent: PageFrame | null
  isDestroyed(): boolean
}

export interface Page {
  /** Never given to another page as long as the process lives. */
  readonly id: number
  readonly mainFrame: PageFrame | null
  isDestroyed(): boolean
  getURL(): string
  send(channel: string, ...values: unknown[]): void
}

/** What comes with every message from a page. */
export interface PageMessage {
  readonly sender: Page
  readonly senderFrame: PageFrame | null
}

export interface PageWindow {
  readonly webContents: Page
  isDestroyed(): boolean
}

/** The open window that shows this page as its own; a page that only lies inside a window has none. */
export function windowOfPage<Window extends PageWindow>(
  windows: readonly Window[],
  pageId: number | undefined,
): Window | undefined {
  return windows.find(window => !window.isDestroyed() && window.webContents.id === pageId)
}

/** Where a dialog belongs that this message asks for: to its window, else to any. */
export const windowAsking = <Window extends PageWindow>(
  { sender }: PageMessage,
  windows: readonly Window[],
): Window => windowOfPage(windows, sender.id) ?? windows[0]!
