/** Reports the result of a change of the look, path by path, to the one who requested it. */
import type { InterfaceRejection } from '../../../types'
import { isRecord } from '../../base/json/json'
import { valueAt } from '../deepMerge'
import { isEngineFamily } from '../engineFamily'
import type { InterfaceSpec } from '../registry'

export interface LookChange {
  before: InterfaceSpec
  after: InterfaceSpec
  patch: unknown
  engine: unknown
  rejected: InterfaceRejection[]
}

export interface ChangedPaths {
  /** Requested paths that were changed. */
  applied: string[]
  /** Existing fields that had to be removed, though nobody asked for that. */
  removed: InterfaceRejection[]
}

export function changedPaths({ before, after, patch, engine, rejected }: LookChange): ChangedPaths {
  if (!isRecord(patch) || (engine !== undefined && !isEngineFamily(engine)))
    return { applied: [], removed: [] }
  const requested = leavesOf(engine ? { engines: { [engine]: patch } } : patch)
  const isThere = (path: string) => valueAt(after, path.split('.')) !== undefined

  const cleared = requested.filter(({ value }) => value === null)
  return {
    applied: requested
      .filter(
        ({ path }) => !rejected.some(refused => isWithin(path, refused.path) || isWithin(refused.path, path)),
      )
      .filter(({ path, value }) => isThere(path) === (value !== null))
      .map(({ path }) => path),
    removed: leavesOf(before)
      .map(({ path }) => path)
      .filter(path => !isThere(path) && !cleared.some(clear => isWithin(path, clear.path)))
      .map(path => ({
        path,
        reason:
          rejected.find(refused => refused.path === path)?.reason ?? 'Removed while validating the change',
      })),
  }
}

const isWithin = (path: string, above: string) =>
  above === '' || path === above || path.startsWith(`${above}.`)

function leavesOf(record: Record<string, unknown>, prefix = ''): { path: string; value: unknown }[] {
  return Object.entries(record).flatMap(([key, value]) =>
    isRecord(value) ? leavesOf(value, `${prefix}${key}.`) : [{ path: `${prefix}${key}`, value }],
  )
}
