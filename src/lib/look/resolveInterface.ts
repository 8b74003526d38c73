import { deepMerge } from './deepMerge'
import type { EngineFamily, InterfaceSpec, Look } from './registry'

/** The look for chats on one engine family, or without `family` the general one. */
export function resolveInterface(spec: InterfaceSpec, family?: EngineFamily | ''): Look {
  const { version: _, engines, ...base } = spec
  const overlay = family && engines?.[family]
  return overlay ? deepMerge(base, overlay) : base
}
