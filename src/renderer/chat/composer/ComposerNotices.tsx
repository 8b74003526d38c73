/** What the person should know before they write the next message. */
import { CircleAlert } from 'lucide-react'
import { type ReactNode, useEffect } from 'react'
import { useStore } from 'zustand'
import type { Backend } from '../../../types'
import { isSignedIn } from '../../account/account'
import { accountOf } from '../../account/accountOf'
import {
  awaitsSignIn,
  canStepIn,
  cloudEngineOptions,
  engineOptions,
  useEngines,
  useEnginesState,
} from '../../engines'
import { useWorkbench } from '../../frame'
import { Button } from '../../ui'
import { useChatState } from '../model'
import './composerNotices.css'

export function ComposerNotices({ threadId, engineId }: { threadId: string; engineId: Backend }) {
  return (
    <>
      <SaveNotice threadId={threadId} />
      <EngineNotice engineId={engineId} />
    </>
  )
}

export function SaveNotice({ threadId }: { threadId: string }) {
  // When a chat can't be saved, its draft can't either.
  const failure = useChatState(state => state.saveFailures[threadId] ?? state.draftFailure)
  return failure && <Notice role="alert">{failure}</Notice>
}

function EngineNotice({ engineId }: { engineId: Backend }) {
  const engines = useEngines()
  const workbench = useWorkbench()
  const account = accountOf(workbench)
  const config = useStore(account.state, state => state.config)
  const readiness = useEnginesState(state => state.readiness)
  const isChecking = useEnginesState(state => state.isChecking)
  const cloud = useEnginesState(state => state.cloud)
  const options = engineOptions(readiness)
  const chosen = options.find(({ id }) => id === engineId)

  // A program that doesn't lie in a usual place may still be there: only running it tells.
  const isInDoubt = readiness !== undefined && chosen !== undefined && chosen.ready === undefined
  useEffect(() => {
    if (isInDoubt) void engines.checkReadiness()
  }, [engines, isInDoubt])

  if (chosen?.ready !== false) return null
  const other = [...options, ...cloudEngineOptions(cloud)].find(canStepIn)
  const signedOut = (other ? [chosen] : [chosen, ...options]).find(({ id }) => awaitsSignIn(id, readiness))
  const actions = (
    <>
      {signedOut && (
        <Button size="small" onClick={() => workbench.dialogs.openSettings('engines')}>
          Open settings
        </Button>
      )}
      {!other && !isSignedIn(config) && (
        <Button size="small" onClick={() => account.showSignIn(true)}>
          Sign in
        </Button>
      )}
      <Button size="small" busy={isChecking} busyLabel="Checking…" onClick={engines.refreshReadiness}>
        Check again
      </Button>
    </>
  )
  return (
    <Notice role="status" actions={actions}>
      {other
        ? `${chosen.label} isn’t ready on this computer. ${signedOut === chosen ? 'Sign in to it' : 'Install it and sign in'}, or pick ${other.label} below.`
        : `No engine is ready on this computer. Sign in to Nuvro, or ${signedOut ? `to ${signedOut.label} in the settings` : 'install Claude Code or Codex'}.`}
    </Notice>
  )
}

interface NoticeProps {
  role: 'alert' | 'status'
  actions?: ReactNode
  children: string
}

const Notice = ({ role, actions, children }: NoticeProps) => (
  <div className="chat-composer-notice">
    <CircleAlert />
    <p role={role}>{children}</p>
    {actions}
  </div>
)
