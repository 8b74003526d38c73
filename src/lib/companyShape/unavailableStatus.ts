import type { CompanyShapeStatus } from '../../types'

export const SCHEMA = 'nuvro.company_shape_status.v1'

/** What stands in for a status that could not be built or asked for. Pages may import this. */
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
