/** Formats values for the brief. A missing one is named by a word, so that no line is ever left out. */
import { relative } from 'node:path'
import type { StatusPacket } from '../packet/buildStatus'
import type { CompanyShapePreflightFreshness } from '../receipts/preflight'

/** Any field may be missing. */
export type BriefPacket = Partial<StatusPacket> & { safeToAct?: boolean }

export const stateValue = (value: unknown): string => String(value ?? '') || 'unknown'

export const truth = (value: unknown): string => String(Boolean(value))

/** A receipt outside the project is shown with its whole path. */
export function relPath(projectRoot: string, path?: string | null): string {
  if (!path) return 'none'
  const inside = relative(projectRoot, path)
  return inside && !inside.startsWith('..') ? inside : path
}

export const receiptStatus = (
  summary: { receiptPath: string | null; status: string | null } | null | undefined,
  missingStatus: string,
): string => (summary?.receiptPath ? stateValue(summary.status) : missingStatus)

export const freshnessLine = (freshness?: Partial<CompanyShapePreflightFreshness> | null): string =>
  `status ${stateValue(freshness?.status)}; remaining ${stateValue(freshness?.remainingSeconds)}s; expires ${stateValue(freshness?.expiresAt)}`

export const line = (label: string, ...parts: string[]): string => `${label}: ${parts.join('; ')}`
