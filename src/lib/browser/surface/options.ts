import type { BrowserWindow, Menu, PopUp, Session, WebContentsView, WebPreferences } from '../../../../shell'
import type { LogTelemetry } from '../../telemetry/logTelemetry'
import type { BrowserHistoryStore } from '../stores/historyStore'
import type { BrowserZoomStore } from '../stores/zoomStore'
import type { BrowserSession } from './session'

export interface SurfaceOptions {
  getWindow(): BrowserWindow
  createView(webPreferences: WebPreferences, popUp?: PopUp): WebContentsView
  platform: NodeJS.Platform
  logTelemetry: LogTelemetry
  Menu: Pick<typeof Menu, 'buildFromTemplate'>
  clipboard: { writeText(text: string): Promise<void> }
  historyStore: Pick<BrowserHistoryStore, 'record' | 'noteTitle'>
  zoomStore: BrowserZoomStore
  getDownloadsDir(): string
  /** The person is asked where each download goes. */
  promptSaveLocation?: boolean
  /** Returns the error, or an empty text. */
  openDownloadFile(path: string): Promise<string>
  revealDownloadFile(path: string): void
  /** Keeps a view ready, so that the next tab opens at once. */
  prewarm?: boolean
  /** The saved tabs of the last start. Undefined after the first success, and while they can't be read. */
  takeSession?(): unknown
  onSessionChange?(session: BrowserSession): void
  hostedBoard?: HostedBoard
}

/** The whiteboard site of cloud projects. */
export interface HostedBoard {
  address: string
  hostedPreferences(scope: BoardScope): WebPreferences
  configureHostedSession(session: Session, scope: BoardScope): void
}

/** Whose board a tab shows. Each person and computer has its own storage partition. */
export interface BoardScope {
  projectId: string
  computer: { business_id: string; workspace_id: string; name: string }
  partition: string
}
