import type { CompanyShapeStatus } from '../../types'

export const SCHEMA = 'nuvro.company_shape_status.v1'

/** Replaces a status that couldn't be built or requested. Pages may import this. */
export const unavailableStatus = (error: string): CompanyShapeStatus => ({
  schema: SCHEMA,
  error,
  verdict: 'unknown',
  topBlocker: 'company-shape status unavailable',
  proofAssets: [],
  readinessChecklist: [],
  closeChecklist: [],
  guardrails: [],
})
