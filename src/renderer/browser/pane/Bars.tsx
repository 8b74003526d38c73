/** Notices and questions in lines between the toolbar and the page. */
import { Hourglass, KeyRound, ShieldQuestion, TriangleAlert, X } from 'lucide-react'
import { useStore } from 'zustand'
import { siteOf } from '../../../lib/browser/address'
import type { BrowserLoginAsk, BrowserPermissionAsk, BrowserTab } from '../../../types'
import { Button, IconButton } from '../../ui'
import { yieldToClicks } from '../../ui/yieldToClicks'
import { browserBannerText } from '../model/banner'
import type { Pane } from '../model/pane'

const WISHES: Record<string, string> = {
  media: 'use your camera and microphone',
  geolocation: 'know your location',
  notifications: 'show notifications',
}

export interface BarsProps {
  pane: Pane
  tab?: BrowserTab
  permissionAsks: readonly BrowserPermissionAsk[]
  loginAsks: readonly BrowserLoginAsk[]
}

export function Bars({ pane, tab, permissionAsks, loginAsks }: BarsProps) {
  const banner = useStore(pane.state, state => browserBannerText(state.banner))
  const isOfTab = ({ tabId }: { tabId: number }) => tabId === tab?.id
  const permissionAsk = permissionAsks.find(isOfTab)
  const loginAsk = loginAsks.find(isOfTab)
  return (
    <>
      {/* Always on top, so that no other line moves its buttons to where the page was. */}
      {permissionAsk && <PermissionBar key={permissionAsk.requestId} pane={pane} ask={permissionAsk} />}
      {banner && (
        <div className="ui-bar browser-bar" role="alert" data-tone="danger">
          <TriangleAlert />
          <p>{banner}</p>
          <IconButton size="small" label="Dismiss" icon={<X />} onClick={pane.clearBanner} />
        </div>
      )}
      {tab?.unresponsive && !tab.crashed && (
        <div className="ui-bar browser-bar" role="alert">
          <Hourglass />
          <p>This page isn’t responding. You can wait for it, or close it.</p>
          <Button size="small" onClick={() => pane.close(tab)}>
            Close tab
          </Button>
        </div>
      )}
      {loginAsk && <LoginBar key={loginAsk.requestId} pane={pane} ask={loginAsk} />}
    </>
  )
}

function PermissionBar({
  pane,
  ask: { requestId, origin, permission },
}: {
  pane: Pane
  ask: BrowserPermissionAsk
}) {
  const answer = (allow: boolean) => () =>
    pane.attempt(pane.bridge.browserPermissionRespond(requestId, allow))
  return (
    <div ref={yieldToClicks} className="ui-bar browser-bar" role="alert" data-tone="asking">
      <ShieldQuestion />
      <p>
        <strong>{origin.replace(/^https:\/\//, '')}</strong> wants to{' '}
        {WISHES[permission] ?? `use ${permission}`}.
      </p>
      <Button size="small" onClick={answer(false)}>
        Deny
      </Button>
      <Button size="small" onClick={answer(true)}>
        Allow
      </Button>
    </div>
  )
}

function LoginBar({ pane, ask: { requestId, origin, reason, retry } }: { pane: Pane; ask: BrowserLoginAsk }) {
  const answer = (done: boolean) => () => pane.attempt(pane.bridge.browserLoginRespond(requestId, done))
  return (
    <div ref={yieldToClicks} className="ui-bar browser-bar" role="alert" data-tone="asking">
      <KeyRound />
      <p>
        {retry ? 'The engine still waits for your sign-in to ' : 'Sign in to '}
        <strong>{siteOf(origin) || origin}</strong>
        {retry ? '. ' : ', then click Done. '}
        {reason}
      </p>
      <Button size="small" onClick={answer(false)}>
        {retry ? 'Stop waiting' : 'Cancel'}
      </Button>
      <Button size="small" look="primary" onClick={answer(true)}>
        {retry ? 'Yes, wait for me' : 'Done'}
      </Button>
    </div>
  )
}
