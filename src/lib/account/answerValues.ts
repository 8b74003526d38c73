/** Reads values of the backend's answers, whose fields may be missing, empty or of another type. */

export function compactIdentityField(value: unknown): string {
  return String(value ?? '').trim()
}

/** Null when it is no number, so that an amount that isn't known never reads as 0. */
export function finiteNumber(value: unknown): number | null {
  const isAmount = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '')
  return isAmount && Number.isFinite(Number(value)) ? Number(value) : null
}

/** Why a call failed; null for one that answered. */
export function endpointError(outcome: PromiseSettledResult<unknown>): string | null {
  return outcome.status === 'rejected' ? failureText(outcome.reason) : null
}

export const failureText = (failure: unknown): string =>
  (failure instanceof Error && failure.message) || String(failure)
