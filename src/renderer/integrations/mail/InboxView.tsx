import { Inbox as InboxIcon } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { SIGNED_OUT_CONNECT_ERROR } from '../../../lib/integrations/failureTexts'
import { accountOf } from '../../account/accountOf'
import { useActiveProject, useWorkbench } from '../../frame'
import { Button, EmptyState } from '../../ui'
import { keptScreens } from '../keptScreens'
import { DeskChatToggle, LifeAppFrame } from '../LifeAppFrame'
import { useKeptFresh } from '../useKeptFresh'
import { InboxScreen } from './InboxScreen'
import { createInbox, type Inbox } from './inbox'

const REFRESH_MS = 60_000

const inboxesOf = keptScreens<Inbox>()

/** Each person and project has a separate inbox, so that nothing of another one stays on the screen. */
export function InboxView() {
  const workbench = useWorkbench()
  const config = useStore(accountOf(workbench).state, state => state.config)
  const { id: projectId = '', businessId, cloudBusinessBinding } = useActiveProject() ?? {}
  if (!config) return null
  if (!config.signedIn) {
    const signIn = (
      <Button look="primary" onClick={() => accountOf(workbench).showSignIn(true)}>
        Sign in
      </Button>
    )
    return (
      <section className="integrations-inbox" aria-label="Inbox" data-inbox-view="true">
        <EmptyState icon={<InboxIcon />} title="Your mail, beside your work" action={signIn}>
          {SIGNED_OUT_CONNECT_ERROR}
        </EmptyState>
      </section>
    )
  }
  const owner = {
    person: config.userEmail ?? '',
    projectId,
    businessId: businessId ?? cloudBusinessBinding?.businessId ?? '',
  }
  return (
    <LifeAppFrame desk="inbox">
      <OwnInbox key={JSON.stringify([owner, config.accountSession])} {...owner} />
    </LifeAppFrame>
  )
}

function OwnInbox({ person, ...scope }: { person: string; projectId: string; businessId: string }) {
  const workbench = useWorkbench()
  const [inbox] = useState(() => {
    const session = () => accountOf(workbench).state.getState().config?.accountSession
    const ownSession = session()
    const owner = { email: person, isSignedIn: () => session() === ownSession }
    return inboxesOf(workbench)(JSON.stringify([person, scope, ownSession]), () =>
      createInbox(workbench.bridge, scope, owner),
    )
  })
  useKeptFresh(inbox.refresh, REFRESH_MS)
  useEffect(() => {
    window.addEventListener('pagehide', inbox.close)
    void inbox.refresh()
    return () => {
      window.removeEventListener('pagehide', inbox.close)
      inbox.close()
    }
  }, [inbox])
  return <InboxScreen inbox={inbox} chatToggle={<DeskChatToggle desk="inbox" />} />
}
