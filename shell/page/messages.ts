/** The messages between a page and the main process. They are sent as JSON. */

export type ToMain =
  | ['send', channel: string, args: unknown[]]
  | ['invoke', channel: string, args: unknown[], id: number]
  | ['path', file: number, id: number]

export type ToPage =
  | ['push', channel: string, args: unknown[]]
  | ['done', id: number, answer?: unknown]
  | ['failed', id: number, message: string]

/** JSON would turn a missing argument into null. */
export const withoutAbsent = (args: unknown[]): unknown[] =>
  args.slice(0, args.findLastIndex(arg => arg !== undefined) + 1)
