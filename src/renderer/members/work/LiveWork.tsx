import { useState } from 'react'
import { collectHelperRows } from '../../chat/activity/chatActivity'
import { deskThreadsOf } from '../../chat/desks'
import { useChatState } from '../../chat/model'
import { useWorkbench } from '../../frame'
import { Button, Popover, usePoll } from '../../ui'
import type { RosterRow } from '../roster/rosterRows'
import { teamScreenOf } from '../teamScreen'
import { useWorkFacts } from './useWorkFacts'
import { WorkLine } from './WorkLine'
import { liveWorkNodes, openWorkNode, type WorkNode, type WorkNodeWays } from './workNodes'
import { allWorkRows } from './workRows'

const EXPIRY_CHECK_MS = 30_000
const LINE_STATES = {
  working: 'running',
  needs_call: 'needs_you',
  done: 'finished',
  failed: 'stopped',
} as const

/** At the foot of the roster: the tasks, chats and helpers that work beside the teammates. */
export function LiveWork({ projectId, members }: { projectId: string; members: readonly RosterRow[] }) {
  const workbench = useWorkbench()
  const screen = teamScreenOf(workbench)
  const facts = useWorkFacts(projectId, members)
  const chats = useChatState(state => state)
  const [now, setNow] = useState(Date.now)
  const [isOpen, setOpen] = useState(false)
  const [expanded, setExpanded] = useState<readonly string[]>([])
  const helpers = collectHelperRows({ ...chats, activityItems: facts.live }).filter(
    row => row.projectId === projectId,
  )
  const nodes = liveWorkNodes(projectId, allWorkRows(facts), helpers, now)
  usePoll(() => setNow(Date.now()), nodes.length > 0 ? EXPIRY_CHECK_MS : 0)
  if (nodes.length === 0) return null

  const ways: WorkNodeWays = {
    toggle: id =>
      setExpanded(expanded.includes(id) ? expanded.filter(other => other !== id) : [...expanded, id]),
    openChat: (threadId, slug) => screen.showChat(projectId, threadId, slug),
    openTask: (taskId, taskTitle) =>
      deskThreadsOf(workbench).openTaskThread(projectId, { taskId, taskTitle }),
    openMember: slug => screen.showMember(projectId, slug),
    closeList: () => setOpen(false),
  }
  const list = (listed: readonly WorkNode[]) => (
    <ul>
      {listed.map(node => {
        const { id, state, name, verb, startedAt, children, response } = node
        const isExpanded = children || response ? expanded.includes(id) : undefined
        return (
          <li key={id}>
            <WorkLine
              state={LINE_STATES[state]}
              who={name}
              what={verb}
              startedAt={startedAt}
              aria-expanded={isExpanded}
              onClick={() => openWorkNode(node, ways)}
            />
            {isExpanded && (children ? list(children) : <p>{response}</p>)}
          </li>
        )
      })}
    </ul>
  )
  const working = nodes.filter(({ state }) => state === 'working').length
  return (
    <Popover
      label="Live work"
      side="top"
      className="members-live-work"
      open={isOpen}
      onOpenChange={setOpen}
      trigger={
        <Button look="quiet" size="small">
          {working > 0 ? `Live work · ${working} running` : `Recent work · ${nodes.length}`}
        </Button>
      }
    >
      {list(nodes)}
    </Popover>
  )
}
