/** What chats need to know of things beside the conversation: helper agents, other engines, tasks, members, plans. */

export { activeHelper, endHelperObservation, updateChatHelpers } from './chatHelpers'
export { type ChecklistPlan, type PlanPhase, parseChecklistPlan } from './checklistPlan'
export { engineHandoffFromTool, parseEngineCommand, recordEngineHandoffResult } from './engineHandoff'
export { latestThreadArtifact, type ThreadArtifact } from './threadArtifact'
export type { ThreadStatus } from './threadStatus'
export { useChatThreadStatus } from './useChatThreadStatus'
