import type { Result } from './result'

/** A file that goes with a message. */
export interface Attachment {
  path: string
  name: string
  mimeType: string
  sizeBytes?: number
  source: 'file' | 'clipboard' | (string & {})
  /** How a prompt uses it; known once the file was prepared. */
  kind?: 'image' | 'pdf' | 'text' | 'file' | (string & {})
  text?: string
  /** The text was cut. */
  truncated?: boolean
  /** Where a PDF's text came from. */
  extraction?: 'spotlight' | 'path-only' | (string & {})
  error?: string
  /** The photo of which this is a copy in a common format. */
  convertedFrom?: string
}

export interface DirListing {
  path: string
  parent: string
  /** Folders first. */
  files: { name: string; isDir: boolean }[]
  error?: string
}

export interface FileRead {
  path?: string
  content?: string
  ext?: string
  truncated?: boolean
  binary?: boolean
  /** Why a document can only be looked at: writing this text back would damage it. */
  readOnly?: string
  error?: string
}

/** A file below a folder that was indexed. */
export interface IndexedFile {
  path: string
  /** From that folder on, with "/" between folders. */
  rel: string
  name: string
}

export interface FileIndex {
  files: IndexedFile[]
  /** There are more. */
  truncated?: boolean
}

export interface OpenedMarkdown {
  path: string
  content: string
  /** Why it can only be looked at. */
  readOnly?: string
  mtimeMs?: number
}

/** A text that a document has had. */
export interface MarkdownVersion {
  id: string
  savedAt: number
  /** It never reached the file. */
  recovered?: boolean
}

export type PdfFileRead = Result<{
  path?: string
  base64?: string
  sizeBytes?: number
  maxBytes?: number
  mimeType?: string
  oversize?: boolean
}>

/** A file of a member or a feature. */
export interface NuvroFileSummary {
  name: string
  path: string
  isDir: boolean
  updatedAt?: number
}

/** One day in the log of a member or a feature. */
export interface NuvroLogEntry {
  date: string
  path: string
  preview: string
  ask: string
  result: string
  status: 'done' | 'needs_followup'
  updatedAt: number
}
