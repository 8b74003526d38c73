/** What one pass of the loop can do. */

interface Offer {
  executionId: string
  title: string
  commandText: string
  guardrailLine: string
  nextCheckLine: string
  runIds: string[]
}

/** An open task with the action's title. It gets a note instead of a second task. */
export interface ExistingTask {
  existingTaskId: string | null
  existingTaskRef: string | null
}

interface Parent {
  parentTaskRef: string
  parentTaskTitle: string
  supervisorDecision: string
}

/** Safe work beside a task that waits for a person. */
export interface SidecarAction extends Offer, Parent, ExistingTask {
  kind: 'supervisor_sidecar'
  parentTaskId: string
  sidecar: string
  existingOpen: true
}

/** The Commander's child task has closed with proof, and the next goal is to be chosen. */
export interface SupervisorBoundary extends Parent {
  proof: string
  projectStatePath: string
}

export interface NextGoalAction extends Offer, SupervisorBoundary, ExistingTask {
  kind: 'commander_supervisor_next_goal'
  proofTaskRef: string
}

/** One step towards a goal that is due. */
export interface LoopTickAction extends Offer {
  kind: 'loop_tick'
  missionId: string | null
  ownerActorId: string
  goalLine: string
  /** This tick stands in for the next-goal task. */
  supervisorBoundary?: SupervisorBoundary
}

export type LoopAction = SidecarAction | NextGoalAction | LoopTickAction
