/** Documents that leave the application: behind a link on the web, or as a Google Doc. */
import type { Result } from './result'

export interface RenderedDocument {
  /** One text that needs nothing of the application. */
  html: string
  suggestedName?: string
}

export interface PublishDocRequest extends RenderedDocument {
  /** Without it nothing is remembered, and each request makes a new page. */
  sourcePath?: string
  /** Without it, a page stays as it is, and a new one is for everybody. Needed after the status `readers_unknown`. */
  requireAuth?: boolean
  sourceMd?: string
  /** The `unseen` text of an earlier answer, which the person agreed to replace. */
  replaces?: string
  /** After the status `in_doubt`: whether the page that was found is this document's. */
  isItsPage?: boolean
}

/** With the status `changed_elsewhere`: somebody has changed the copy that would be replaced. */
export interface ChangedElsewhere {
  /** Names the changed text. */
  unseen?: string
  changedAt?: string
}

export type PublishDocAnswer = Result<
  {
    status?: string
    shareToken?: string
    url?: string
    analyticsUrl?: string
    requireAuth?: boolean
    mode?: 'published' | 'updated'
  } & ChangedElsewhere
>

export interface DocViewer {
  email: string | null
  firstSeen: string | null
  lastSeen: string | null
  viewCount: number | null
  signedIn: boolean
}

export interface DocStats {
  views: number
  uniqueVisitors: number
  signedInCount: number
  viewers: DocViewer[]
}

/** What a pull answered, sent back once its text is in the file. */
export interface DocSourceAcknowledgement {
  sourceMd: string
  updatedAt: string
  identity: string
  localStamp: string
}

export interface GoogleDocRequest extends RenderedDocument {
  sourcePath?: string
  accountId?: string
  /** Not used: the business is the project's. */
  businessId?: string
  projectId?: string
  /** Where an update would replace the text of a Doc, the answer only says so, with the status `replaces_doc`. */
  asksFirst?: boolean
}

export type GoogleDocAnswer = Result<{
  status?: string
  id?: string
  link?: string
  mode?: 'created' | 'updated' | 'recreated'
  /** When it was last updated from here. */
  updatedAt?: string
}>
