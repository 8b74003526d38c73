/** How Cursor is asked: on this computer, or where its project lives. */
import type { Lane } from '../chat/model/turns/lanes'

export const cursorLane: Lane = (streams, turn) => {
  const { projectId, threadId, userMessage, cwd, project, engine, onEvent, onStart } = turn
  return streams.streamCursorChat({
    projectId,
    threadId,
    message: turn.message,
    userMessage,
    // A cloud project's path is on another computer.
    cwd: project?.kind === 'cloud' ? undefined : cwd,
    model: engine.cursorModel,
    workspaceKind: project?.kind,
    businessId: project?.businessId,
    workspaceId: project?.workspaceId,
    authMode: project?.authMode,
    onEvent,
    onStart,
  })
}
