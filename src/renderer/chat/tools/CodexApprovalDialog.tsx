import { useRef, useState } from 'react'
import type { CodexApprovalPayload } from '../../../types'
import { Button, Dialog } from '../../ui'
import { useChatState } from '../model'
import './codexApproval.css'

const FAILED = 'Could not answer this request.'

/** Stands once in a window. Of several requests the oldest is asked first. */
export function CodexApprovals() {
  const approval = useChatState(({ codexApprovals }) => codexApprovals[0])
  return approval && <CodexApprovalDialog key={approval.id} approval={approval} />
}

/** Codex may take this step only when the person agrees. Enter and Escape both decline. */
export function CodexApprovalDialog({ approval }: { approval: CodexApprovalPayload }) {
  const { title, reason, detail, canApprove } = approval
  const decline = useRef<HTMLButtonElement>(null)
  const [isSending, setIsSending] = useState(false)
  const [error, setError] = useState('')

  async function answer(decision: 'accept' | 'decline') {
    if (isSending) return
    setIsSending(true)
    setError('')
    setError(await failureOf(approval.id, decision))
    setIsSending(false)
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape has been answered and means nothing else any more
    <div onKeyDown={event => event.key === 'Escape' && event.stopPropagation()}>
      <Dialog
        open
        isQuestion
        isUnasked
        size="large"
        title={title}
        description={reason}
        firstFocus={decline}
        onOpenChange={() => answer('decline')}
        actions={
          <>
            {error && (
              <span className="chat-approval-note" role="alert">
                {error}
              </span>
            )}
            {!canApprove && <span className="chat-approval-note">Review in the engine terminal.</span>}
            <Button ref={decline} busy={isSending} onClick={() => answer('decline')}>
              Decline
            </Button>
            <Button
              look="primary"
              disabled={!canApprove}
              busyLabel="Sending…"
              busy={isSending}
              onClick={() => answer('accept')}
            >
              Allow once
            </Button>
          </>
        }
      >
        <pre className="chat-approval-detail">{detail}</pre>
      </Dialog>
    </div>
  )
}

/** Empty when the answer has arrived: then the request goes away by itself. */
async function failureOf(approvalId: string, decision: 'accept' | 'decline'): Promise<string> {
  try {
    const answer = await window.tarquen?.respondCodexApproval({ approvalId, decision })
    return answer?.ok ? '' : answer?.error || FAILED
  } catch (error) {
    return (error instanceof Error && error.message) || FAILED
  }
}
