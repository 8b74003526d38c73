/** What the main process puts before the application's script when a document of a window begins. */
export interface PageStart {
  /** The window's arguments. */
  argv: string[]
  /** The environment variables that the window's options name. */
  env: Record<string, string>
  platform: string
  /** Where the main process takes messages. */
  server: string
}

// Only in the world of the application's script: the page's own scripts see none of these.
declare global {
  var pageStart: PageStart
  var notifyShell: (notice: string) => void
  /** A file that the page received, for the browser to say where it lies. */
  var receivedFile: (id: number) => File | undefined
}
