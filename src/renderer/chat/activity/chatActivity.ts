/** What goes on in the chats of a window, as rows for the screens that watch over all of them. */
import type { Backend, ChatHelper, NuvroContext, Project } from '../../../types'
import type { ChatState } from '../model'
import { titleFromMessages } from '../model/threads'

const ORDER = ['needs', 'running', 'queued']

export interface ChatActivityRow {
  key: string
  status: string
  threadId: string
  projectId: string
  projectName: string
  threadTitle: string
  backend: Backend
  backendLabel: string
  nuvroContext?: NuvroContext
  detail: string
  startedAt?: number
}

export interface ActivityFacts
  extends Pick<
    ChatState,
    | 'threadsByProject'
    | 'messagesByThread'
    | 'backendByThread'
    | 'contextByThread'
    | 'runningThreads'
    | 'runStarts'
    | 'queuedByThread'
  > {
  projects: readonly Pick<Project, 'id' | 'name'>[]
  activeProjectId: string
  /** The engine of a chat that has none. */
  backend: Backend
  recentActivity: readonly ChatActivityRow[]
  engineLabel: (backend: Backend) => string
}

/** What needs the person first, then what runs, what waits, and the rest. */
export function buildChatActivity(facts: ActivityFacts): ChatActivityRow[] {
  const { projects, runningThreads, queuedByThread } = facts
  const listed = new Map(
    Object.entries(facts.threadsByProject).flatMap(([projectId, threads]) =>
      threads.map(summary => [summary.id, { ...summary, projectId }] as const),
    ),
  )
  const projectOf = (id?: string) => projects.find(project => project.id === id)

  function rowOf(status: string, threadId: string, detail: string, startedAt?: number): ChatActivityRow[] {
    const summary = listed.get(threadId)
    const project = projectOf(summary?.projectId) ?? projectOf(facts.activeProjectId) ?? projects[0]
    const projectId = project?.id ?? facts.activeProjectId
    const backend = facts.backendByThread[threadId] ?? summary?.backend ?? facts.backend
    const row = {
      key: `${status}:${threadId}`,
      status,
      threadId,
      projectId,
      projectName: project?.name ?? 'Unknown project',
      threadTitle: summary?.title || titleFromMessages(facts.messagesByThread[threadId] ?? []),
      backend,
      backendLabel: facts.engineLabel(backend),
      nuvroContext: facts.contextByThread[threadId] ?? summary?.nuvroContext,
      detail,
      startedAt,
    }
    return projectId ? [row] : []
  }

  const running = [...runningThreads].flatMap(id =>
    rowOf('running', id, 'Streaming result', facts.runStarts[id]),
  )
  const queued = Object.entries(queuedByThread).flatMap(([id, queue]) => {
    const [first] = queue
    if (!first) return []
    const preview = (first.options.displayText || first.text || 'Queued follow-up').slice(0, 90).trim()
    return rowOf('queued', id, queue.length > 1 ? `Queued (${queue.length}): ${preview}` : preview)
  })
  const recent = facts.recentActivity.filter(
    ({ threadId }) => !runningThreads.has(threadId) && !queuedByThread[threadId]?.length,
  )
  const rank = ({ status }: ChatActivityRow) =>
    ORDER.includes(status) ? ORDER.indexOf(status) : ORDER.length
  return [...running, ...queued, ...recent].sort((a, b) => rank(a) - rank(b))
}

export interface HelperRow
  extends Partial<Pick<ChatActivityRow, 'projectId' | 'projectName' | 'threadTitle'>> {
  threadId: string
  teamMember?: string
  running: boolean
  helper: ChatHelper
}

export interface HelperFacts
  extends Pick<ChatState, 'runningThreads' | 'messagesByThread' | 'contextByThread'> {
  activityItems: readonly ChatActivityRow[]
  /** That chat shows its helpers itself. */
  teamHubPanelThreadId?: string
}

/** The helpers of the last three replies of every chat in which something goes on. */
export function collectHelperRows({ activityItems, runningThreads, ...facts }: HelperFacts): HelperRow[] {
  const threadIds = new Set([...runningThreads, ...activityItems.map(({ threadId }) => threadId)])
  threadIds.delete(facts.teamHubPanelThreadId ?? '')
  return [...threadIds].flatMap(threadId => {
    const { projectId, projectName, threadTitle, nuvroContext } =
      activityItems.find(row => row.threadId === threadId) ?? {}
    const teamMember = facts.contextByThread[threadId]?.teamMember ?? nuvroContext?.teamMember
    const chat = {
      threadId,
      projectId,
      projectName,
      threadTitle,
      teamMember,
      running: runningThreads.has(threadId),
    }
    return (facts.messagesByThread[threadId] ?? [])
      .filter(({ role }) => role === 'assistant')
      .slice(-3)
      .reverse()
      .flatMap(({ helpers = [] }) => helpers.filter(({ id }) => id).map(helper => ({ ...chat, helper })))
  })
}
