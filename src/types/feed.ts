/** The answer of every request to the feed. */
export interface FeedIpcResult<Data = unknown> {
  ok: boolean
  data?: Data
  /** As on the web: 401 sign in, 404 not there, 409 changed meanwhile; 0 when nothing was reached. */
  status?: number
  /** For the person; may be empty. */
  message?: string
  code?: string
  /** This tool or backend doesn't know the request. */
  unavailable?: boolean
  /** The folder has no team yet. */
  noTeam?: boolean
  busy?: boolean
  /** Starting by itself is switched off. */
  autoOff?: boolean
}

/** Where a project's feed comes from. */
export type FeedSource = { kind: 'local'; projectPath: string } | { kind: 'cloud'; businessId: string }
