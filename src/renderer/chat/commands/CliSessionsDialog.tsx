import { useEffect, useState } from 'react'
import { messageOf } from '../../../lib/base/errors'
import { pluralize } from '../../../lib/base/text/pluralize'
import type { CliSessionSummary } from '../../../types'
import { useActiveProject, useWorkbench, type Workbench } from '../../frame'
import { Dialog, SearchList } from '../../ui'
import { timeAgo } from '../../ui/timeAgo'
import { newMessageId } from '../model/turns/turn'

/** Work that was begun with `qv` in a terminal goes on in a chat. */
export function CliSessionsDialog({ onClose }: { onClose: () => void }) {
  const workbench = useWorkbench()
  const { id: projectId = '', path } = useActiveProject() ?? {}
  const [sessions, setSessions] = useState<CliSessionSummary[]>()
  const [failure, setFailure] = useState('')
  const [query, setQuery] = useState('')

  useEffect(() => {
    workbench.bridge.listCliSessions({ cwd: path }).then(
      answer => setSessions(answer.sessions),
      () => setFailure('The sessions could not be read. Try again.'),
    )
  }, [workbench, path])

  const entries = (sessions ?? [])
    .map(({ id, title, turns, mode, updatedAt }) => ({
      id,
      label: title || 'CLI session',
      excerpt: [pluralize(turns, 'turn'), mode].filter(Boolean).join(' · '),
      detail: updatedAt && timeAgo(Date.parse(updatedAt)),
      run: () => void pickUp(workbench, projectId, id).then(onClose, error => setFailure(messageOf(error))),
    }))
    .filter(({ label }) => label.toLowerCase().includes(query.trim().toLowerCase()))
  const whyEmpty = sessions?.length
    ? 'No session matches.'
    : 'No sessions yet. Run qv in this project’s folder to begin one.'

  return (
    <Dialog
      open
      onOpenChange={onClose}
      title="qv sessions"
      description="Pick one to go on with it in a chat."
    >
      <SearchList
        label="Sessions"
        placeholder="Find a session"
        query={query}
        onQueryChange={setQuery}
        entries={entries}
        note={failure || (!sessions && 'Reading sessions…') || (entries.length === 0 && whyEmpty)}
      />
    </Dialog>
  )
}

async function pickUp({ bridge, chats }: Workbench, projectId: string, sessionId: string): Promise<void> {
  const { session } = await bridge.loadCliSession(sessionId)
  if (!session) throw new Error('This session is no longer there.')
  const createdAt = Date.now()
  const messages = session.history.map(({ role, content: text }) => ({
    id: newMessageId(),
    role,
    text,
    createdAt,
  }))
  const threadId = chats.newThread(projectId, undefined, messages, { engine: { backend: 'qv' } })
  chats.state.setState(({ sessionByThread }) => ({
    sessionByThread: { ...sessionByThread, [threadId]: session.id },
  }))
  await chats.persistThread(projectId, threadId, { title: session.title })
}
