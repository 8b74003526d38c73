/** What the permission rules ask of other areas. `src/assembly/slots.ts` says who answers. */

import type { Worker } from '../../lib/security/autonomyQuestions'
import type { Page } from '../../lib/security/pages'
import type { ComputerUsePane } from '../../lib/security/privacyPanes'
import type { ComputerUsePermission } from '../../types/computerUse'
import type { Result } from '../../types/result'

export interface Neighbours {
  browser: {
    /** Pages of the browsers inside the application; those enforce rules of their own. */
    isInAppBrowserWebContents(page: Page): boolean
    ownsPrivateSignInContents(page: Page): boolean
    permissionGate: {
      /** True when it answers this request itself, perhaps after asking the person. */
      handle(page: Page, permission: string, answer: (granted: boolean) => void, details: object): boolean
      isGranted(page: Page, permission: string, details: object): boolean
    }
    /** Opens the link as a tab beside the document; false when that window has no browser. */
    openPdfLinkInBrowser(page: Page, address: string): boolean | Promise<boolean>
  }
  orb: {
    allowsNavigation(page: Page, address: string): boolean
    /** True when the page is an orb's, which then takes care of the link itself. */
    handlesExternal(page: Page, address: string): boolean
  }
  computerUse: {
    permissionStatus(): Promise<{ screenRecording: ComputerUsePermission }>
    /** Makes macOS ask the person, which also puts the application into the list that its pane shows. */
    askForAccess(pane: ComputerUsePane): unknown
  }
  voice: {
    /** The question about a spoken action is about to take the front from the person's application. Never fails. */
    noteFrontApp(): Promise<void>
  }
  members: {
    /** A teammate of one of the person's projects. */
    findWorker(projectPath: string, slug: string): Promise<Worker | undefined>
    /** Lets none of the project's teammates work without being asked. */
    switchAllOff(projectPath: string): Promise<unknown>
  }
  messages: {
    triggerPermission(): Promise<Result<{ status?: unknown }>>
  }
}
