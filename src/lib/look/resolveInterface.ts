import { deepMerge } from './deepMerge'
import type { EngineFamily, InterfaceSpec, Look } from './registry'

/** How the application looks while a chat of one family is shown; without a family, how it looks otherwise. */
export function resolveInterface(spec: InterfaceSpec, family?: EngineFamily | ''): Look {
  const { version: _, engines, ...base } = spec
  const overlay = family && engines?.[family]
  return overlay ? deepMerge(base, overlay) : base
}
