import { useState } from 'react'
import { Button } from '../../ui'
import { CodexApprovalDialog } from './CodexApprovalDialog'

export function Approval() {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <Button onClick={() => setIsOpen(true)}>Ask</Button>
      {isOpen && (
        <CodexApprovalDialog
          approval={{
            id: '1',
            requestId: 'r',
            threadId: 't',
            title: 'Review command',
            reason: 'Codex wants to install a package outside the project.',
            detail: '/work/garden\n$ npm install --global valve-timer',
            canApprove: true,
          }}
        />
      )}
    </>
  )
}
