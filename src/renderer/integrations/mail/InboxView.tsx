import { Inbox as InboxIcon } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { SIGNED_OUT_CONNECT_ERROR } from '../../../lib/integrations/failureTexts'
import { accountOf } from '../../account/accountOf'
import { useActiveProject, useWorkbench } from '../../frame'
import { Button, EmptyState, usePoll } from '../../ui'
import { DeskChatToggle, LifeAppFrame } from '../LifeAppFrame'
import { InboxScreen } from './InboxScreen'
import { createInbox } from './inbox'

const REFRESH_MS = 60_000

/** Another person or project gets an inbox of its own: nothing of the one before stays on the screen. */
export function InboxView() {
  const workbench = useWorkbench()
  const config = useStore(accountOf(workbench).state, state => state.config)
  const { id: projectId = '', businessId, cloudBusinessBinding } = useActiveProject() ?? {}
  if (!config) return null
  if (!config.signedIn) {
    const signIn = (
      <Button look="primary" onClick={() => workbench.dialogs.openSettings('account')}>
        Sign in
      </Button>
    )
    return (
      <EmptyState icon={<InboxIcon />} title="Your mail, beside your work" action={signIn}>
        {SIGNED_OUT_CONNECT_ERROR}
      </EmptyState>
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
  const { bridge } = useWorkbench()
  const [inbox] = useState(() => createInbox(bridge, scope, person))
  usePoll(inbox.refresh, REFRESH_MS)
  useEffect(() => {
    const listening = new AbortController()
    const { signal } = listening
    window.addEventListener('online', inbox.refresh, { signal })
    window.addEventListener('pagehide', inbox.close, { signal })
    void inbox.refresh()
    return () => {
      listening.abort()
      inbox.close()
    }
  }, [inbox])
  return <InboxScreen inbox={inbox} chatToggle={<DeskChatToggle desk="inbox" />} />
}
