import type { InterfacePayload } from '../../types'
import { interfaceToCss } from './interfaceToCss'
import type { EngineFamily, InterfaceSpec } from './registry'
import { resolveInterface } from './resolveInterface'

/** A look with everything that a page needs to apply it. */
export function interfacePayload(
  spec: InterfaceSpec,
  { canUndo, rejected }: Pick<InterfacePayload, 'canUndo' | 'rejected'>,
): InterfacePayload {
  const families = Object.keys(spec.engines ?? {}) as EngineFamily[]
  return {
    spec,
    base: interfaceToCss(resolveInterface(spec)),
    engines: Object.fromEntries(
      families.map(family => [family, interfaceToCss(resolveInterface(spec, family))]),
    ),
    canUndo,
    canReset: Object.keys(spec).some(field => field !== 'version'),
    rejected,
  }
}
