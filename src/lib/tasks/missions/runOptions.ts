/** How long and how often a mission may run, whatever a page has asked for. Members' loops follow the same rules. */
import { recordOf } from '../../base/json/fields'

const SECONDS_PER_TICK = 900
const UNIT_SECONDS: Record<string, number> = { s: 1, m: 60, h: 3600 }

export interface MissionRunLimits {
  maxTicks: number
  maxWallSeconds: number
  cadence?: string
  label?: string
}

export function missionRunOptions(raw?: unknown): MissionRunLimits {
  const asked = recordOf(raw)
  const maxWallSeconds = missionRunNumber(asked.maxWallSeconds ?? asked.maxWall, 900, 60, 86_400)
  const cadence = String(asked.cadence ?? '').trim()
  const label = String(asked.label ?? '').trim()
  return {
    maxTicks: missionRunNumber(asked.maxTicks, Math.ceil(maxWallSeconds / SECONDS_PER_TICK), 1, 96),
    maxWallSeconds,
    ...(/^\d{1,4}\s*[smh]$/i.test(cadence) && { cadence: cadence.replace(/\s/g, '') }),
    ...(label && { label }),
  }
}

/** A whole number within the bounds, or the fallback. */
export function missionRunNumber(value: unknown, fallback: number, min: number, max: number): number {
  const number = Math.floor(Number(value))
  return Number.isFinite(number) ? Math.min(Math.max(number, min), max) : fallback
}

/** Null for what is no time span, such as "manual" or "0m". */
export function missionCadenceSeconds(cadence: unknown): number | null {
  const [, amount, unit = ''] = /^(\d{1,4})([smh])$/i.exec(String(cadence ?? '').trim()) ?? []
  return Number(amount) * (UNIT_SECONDS[unit.toLowerCase()] ?? 0) || null
}
