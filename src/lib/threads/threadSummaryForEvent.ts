import type { Thread, ThreadSummary } from '../../types'

/** What windows learn of a chat together with a message that the main process wrote into it. */
export const threadSummaryForEvent = (thread: Thread): ThreadSummary => ({
  id: thread.id,
  title: thread.title,
  projectId: thread.projectId,
  createdAt: thread.createdAt,
  updatedAt: thread.updatedAt,
  sessionId: thread.sessionId,
  backend: thread.backend,
  codexModel: thread.codexModel,
  claudeModel: thread.claudeModel,
  cursorModel: thread.cursorModel,
  archivedAt: thread.archivedAt,
  nuvroContext: thread.nuvroContext,
})
