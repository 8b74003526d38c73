import type { KeyStroke } from './keyStroke'

/** What a page tells the main process beside its messages. It goes through the browser and gets through on any page. */
export type Notice =
  | ['hello', word: string, origin: string]
  | ['focus', focused: boolean]
  | ['key', stroke: KeyStroke]
  | ['typing']
  | ['title', title: string]
  | ['open', url: string, frameName: string]
  | ['navigate', url: string]

export const notify = (...notice: Notice): void => notifyShell(JSON.stringify(notice))
