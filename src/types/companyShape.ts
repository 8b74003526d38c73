/**
 * The packet that judges one batch of changes, the approvals that it needs and the proof that it has. Its parts are
 * copied from receipts unchanged.
 */
export interface CompanyShapeStatus {
  schema?: 'nuvro.company_shape_status.v1' | (string & {})
  error?: string
  generatedAt?: string
  projectRoot?: string
  verdict?: 'ready-for-release' | 'not-ready-for-release' | (string & {})
  topBlocker?: string
  nextHumanAsk?: string | null
  /** The next command that a person may run. */
  nextSafeCommand?: CompanyShapePart
  activeTask?: CompanyShapePart | null
  missionAudit?: CompanyShapePart
  approvalFreshness?: CompanyShapePart
  postMergeState?: CompanyShapePart
  feedbackGate?: CompanyShapePart
  splitLaneDecision?: CompanyShapePart
  splitLaneReadiness?: CompanyShapePart
  backendMasterChurn?: CompanyShapePart
  backendMasterStability?: CompanyShapePart | null
  processBottleneck?: CompanyShapePart | null
  integrationFreshness?: CompanyShapePart
  /** The newest receipt of each step. */
  latestPostMergeProofInventory?: CompanyShapePart | null
  latestLaneRefresh?: CompanyShapePart | null
  latestLanePacket?: CompanyShapePart | null
  latestLaneExecutionPlan?: CompanyShapePart | null
  latestLaneAskBundle?: CompanyShapePart | null
  latestLaneCloseoutAudit?: CompanyShapePart | null
  latestFeedbackClosureApproval?: CompanyShapePart
  latestFeedbackMutationReceipt?: CompanyShapePart
  latestCustomerProofReportReceipt?: CompanyShapePart
  latestCustomerProofSendApproval?: CompanyShapePart
  latestCustomerProofSendReceipt?: CompanyShapePart
  latestParentCloseoutReview?: CompanyShapePart
  latestParentCompletionAudit?: CompanyShapePart
  recentLaneHumanApproval?: CompanyShapePart | null
  approvalCaptureNextSafeCommand?: CompanyShapePart | null
  /** What the person needs for each coming decision. */
  currentLaneDecisionHandoff?: CompanyShapePart | null
  customerProofSendApprovalHandoff?: CompanyShapePart
  customerProofSendReceiptHandoff?: CompanyShapePart
  parentCloseoutReviewHandoff?: CompanyShapePart
  parentCompletionAuditHandoff?: CompanyShapePart
  reviewInbox?: {
    schema: string
    returnedCount: number
    statusCounts: Record<string, number>
    items: {
      id: string
      title: string
      sourceTask: string
      status: string
      path: string
      decisionTypes: string[]
    }[]
  }
  artifacts?: CompanyShapePart[]
  proofAssets?: { id: string; status: string; evidence: string[]; missing: string[] }[]
  readinessChecklist?: { label: string; done: boolean }[]
  closeChecklist?: { label: string; done: boolean }[]
  guardrails?: string[]
}

/** Its fields depend on the step that writes it. */
export type CompanyShapePart = Record<string, unknown>
