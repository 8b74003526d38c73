/**
 * How the application may look: a small description that people and agents can change, checked and turned into the
 * variables of a page. The main process and the pages use the very same rules.
 */
export { contrast } from './colors'
export { engineFamily, isEngineFamily } from './engineFamily'
export { interfacePayload } from './interfacePayload'
export { interfaceToCss } from './interfaceToCss'
export { mergeInterface } from './mergeInterface'
export { type NormalizedInterface, normalizeInterface } from './normalizeInterface'
export { type EngineFamily, type InterfaceSpec, type Look, registry } from './registry'
export { resolveInterface } from './resolveInterface'
