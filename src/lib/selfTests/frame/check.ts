/** A single check of a screen. Only a critical one can fail a run by itself. */
export interface Check {
  id: string
  pass: boolean
  detail: unknown
  critical: boolean
}

export const criticalCheck = (id: string, pass: unknown, detail: unknown = null): Check => ({
  id,
  pass: Boolean(pass),
  detail,
  critical: true,
})

export const minorCheck = (id: string, pass: unknown, detail: unknown): Check => ({
  ...criticalCheck(id, pass, detail),
  critical: false,
})

export function tally(checks: Check[]) {
  const failed = checks.filter(({ pass }) => !pass)
  const criticalFailed = failed.filter(({ critical }) => critical).map(({ id }) => id)
  return { ok: criticalFailed.length === 0, failed: failed.map(({ id }) => id), criticalFailed }
}
