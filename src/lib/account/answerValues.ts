/** Reads values of the backend's answers, whose fields may be missing, empty or of another type. */

export function compactIdentityField(value: unknown): string {
  return String(value ?? '').trim()
}

/** Why a call failed; null for one that answered. */
export function endpointError(outcome: PromiseSettledResult<unknown>): string | null {
  return outcome.status === 'rejected' ? failureText(outcome.reason) : null
}

export const failureText = (failure: unknown): string =>
  (failure instanceof Error && failure.message) || String(failure)
