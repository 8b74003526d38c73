/**
 * The locked view in which the hosted site shows a cloud project's board. It can reach only that project's computer.
 */
import type { OnBeforeRequestDetails, RequestVerdict } from '../../../../../shell/session'
import type { BoardScope, HostedBoard } from '../../../browser/surface/options'
import { COMPUTER_ARGUMENT, SITE_ARGUMENT } from './pageArguments'

const SHARE_CODE = /^[A-Za-z0-9_-]{3,80}$/

export interface HostedSites {
  whiteboardUrl: string
  backendUrl: string
}

export function createHostedBoard({ preload, ...sites }: HostedSites & { preload: string }): HostedBoard {
  const { href, origin } = new URL('/', sites.whiteboardUrl)
  return {
    address: href,
    hostedPreferences: ({ partition, computer }) => ({
      partition,
      preload,
      additionalArguments: [
        COMPUTER_ARGUMENT + encodeURIComponent(JSON.stringify(computer)),
        SITE_ARGUMENT + origin,
      ],
    }),
    configureHostedSession(session, scope) {
      session.webRequest.onBeforeRequest((request, answer) => answer(judgeRequest(request, scope, sites)))
      session.setPermissionCheckHandler(() => false)
      session.setPermissionRequestHandler((_page, _permission, answer) => answer(false))
    },
  }
}

export function judgeRequest(
  { url, resourceType }: Pick<OnBeforeRequestDetails, 'url' | 'resourceType'>,
  { computer }: Pick<BoardScope, 'computer'>,
  { whiteboardUrl, backendUrl }: HostedSites,
): RequestVerdict {
  try {
    const { origin, pathname, search, searchParams } = new URL(url)
    const site = new URL('/', whiteboardUrl)
    if (origin === site.origin && resourceType === 'mainFrame') {
      // Other addresses of the site may show the same canvas without our page script, which fixes the computer.
      const mayStay = pathname === '/' && (!search || SHARE_CODE.test(searchParams.get('d') ?? ''))
      return mayStay ? {} : { redirectURL: site.href }
    }
    if (origin !== new URL(backendUrl).origin) return {}
    const path = decodeURIComponent(pathname)
    if (!path.startsWith('/api/business/') || !/\/workspaces(\/|$)/.test(path)) return {}
    const own = `/api/business/${computer.business_id}/workspaces/${computer.workspace_id}/`
    // An encoded slash hides ".." from the browser.
    return `${path}/`.startsWith(own) && !path.split('/').includes('..') ? {} : { cancel: true }
  } catch {
    return { cancel: true }
  }
}
