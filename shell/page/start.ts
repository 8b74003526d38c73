/** Data that the main process passes to the application's script when a document of a window begins. */
export interface PageStart {
  /** The window's arguments. */
  argv: string[]
  /** The environment variables that the window's options name. */
  env: Record<string, string>
  platform: string
  /** The address of the message server. */
  server: string
}

// These exist only in the world of the application's script: the page's own scripts see none of them.
declare global {
  var pageStart: PageStart
  var notifyShell: (notice: string) => void
  /** Returns a file that the page received, so that the browser can tell its path. */
  var receivedFile: (id: number) => File | undefined
}
