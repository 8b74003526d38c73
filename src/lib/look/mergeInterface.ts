import type { InterfaceRejection } from '../../types'
import { isRecord } from '../base/json/json'
import { deepMerge, patchAt, valueAt } from './deepMerge'
import { isEngineFamily } from './engineFamily'
import { type NormalizedInterface, normalizeInterface } from './normalizeInterface'
import type { InterfaceSpec } from './registry'

/** Changes the look, or its variant for one engine family. Rejected fields keep their earlier value. */
export function mergeInterface(
  current: InterfaceSpec,
  patch: unknown,
  { engine }: { engine?: unknown } = {},
): NormalizedInterface {
  const refuse = (path: string, reason: string) => ({ spec: current, rejected: [{ path, reason }] })
  if (!isRecord(patch)) return refuse('', 'Expected a patch object')
  if (engine !== undefined && !isEngineFamily(engine)) return refuse('engine', 'Unknown engine family')

  let { spec, rejected } = normalizeInterface(
    deepMerge(current, engine ? { engines: { [engine]: patch } } : patch),
  )
  if (rejected.some(({ path }) => path === '')) return { spec: current, rejected }

  const seen = new Set<string>()
  for (let fresh = rejected; fresh.length > 0; ) {
    const restored = restore(spec, current, fresh, seen)
    if (restored === spec) break
    const again = normalizeInterface(restored)
    fresh = again.rejected.filter(({ path }) => !seen.has(path))
    spec = again.spec
    rejected = [...rejected, ...fresh]
  }
  return { spec, rejected }
}

/** Restores the earlier value at each rejected path. */
function restore(
  spec: InterfaceSpec,
  current: InterfaceSpec,
  rejected: InterfaceRejection[],
  seen: Set<string>,
): InterfaceSpec {
  let restored = spec
  for (const { path } of rejected) {
    if (seen.has(path)) continue
    seen.add(path)
    const keys = path.split('.')
    const before = valueAt(current, keys)
    if (before !== undefined) restored = deepMerge(restored, patchAt(keys, before))
  }
  return restored
}
