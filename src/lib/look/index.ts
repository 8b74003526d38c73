/**
 * The application's look: a small description that people and agents can change, which is checked and turned into a
 * page's variables. The main process and the pages share these rules.
 */
export { contrast } from './colors'
export { engineFamily, isEngineFamily } from './engineFamily'
export { interfacePayload } from './interfacePayload'
export { interfaceToCss } from './interfaceToCss'
export { mergeInterface } from './mergeInterface'
export { type NormalizedInterface, normalizeInterface } from './normalizeInterface'
export { type EngineFamily, type InterfaceSpec, type Look, registry } from './registry'
export { resolveInterface } from './resolveInterface'
