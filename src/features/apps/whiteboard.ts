/** Opens a project's board: a local one on the board server, a cloud project's on the hosted site. */
import type { MainBridge } from '../../../bridge/main'
import { hostedScope } from '../../lib/apps/whiteboard/hosted/hostedScope'
import type { PindrellRuntime } from '../../lib/apps/whiteboard/runtime'
import { answerOrRefuse, refuse } from '../../lib/base/answers'
import type { BrowserSurface } from '../../lib/browser/surface/browserSurface'
import type { Page, PageMessage } from '../../lib/security/pages'
import type { Project } from '../../types'

export interface WhiteboardNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  safeProjectPathAsync: (path: string) => Promise<string | null>
  readProjectsAsync: () => Promise<Project[]>
  loadAccount: () => Promise<{ userId?: string; signInExpired?: boolean }>
  browserSurfaceFor: (page: Page) => Pick<BrowserSurface, 'openHostedPindrell'>
  openBoard: PindrellRuntime['open']
}

export function whiteboardFeature(needs: WhiteboardNeeds): void {
  const { bridge, isTrustedSender } = needs

  bridge.handle('openPindrell', (payload, message) =>
    answerOrRefuse(async () => {
      if (!isTrustedSender(message)) return refuse('Use the Nuvro window to open Whiteboard.')
      const path = await needs.safeProjectPathAsync(payload?.projectPath)
      return path ? needs.openBoard(path) : refuse('Open a local project to use its Whiteboard.')
    }, 'Whiteboard could not open. Try again.'),
  )

  bridge.handle('openHostedPindrell', (payload, message) =>
    answerOrRefuse(async () => {
      if (!isTrustedSender(message)) return refuse('untrusted sender')
      const [projects, account] = await Promise.all([needs.readProjectsAsync(), needs.loadAccount()])
      const [project, twin] = projects.filter(({ id }) => id === payload?.projectId)
      const scope = hostedScope(twin ? undefined : project, account.signInExpired ? '' : account.userId)
      // The window may have navigated meanwhile.
      if (!isTrustedSender(message)) return refuse('untrusted sender')
      return needs.browserSurfaceFor(message.sender).openHostedPindrell(scope)
    }, 'Could not open the cloud whiteboard. Try again.'),
  )
}
