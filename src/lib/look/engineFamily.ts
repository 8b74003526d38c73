import { decodedPart } from '../base/text/webAddress'
import { type EngineFamily, engineFamilies } from './registry'

const otherNames: Record<string, EngineFamily> = { home: 'olni', 'claude-code': 'claude' }

export const isEngineFamily = (name: unknown): name is EngineFamily =>
  (engineFamilies as readonly unknown[]).includes(name)

/** The family whose look applies to an engine's chats; empty for other engines. */
export function engineFamily(engineId: string): EngineFamily | '' {
  const name = (decodedPart(engineId) ?? '')
    .replace(/^(acp-)?registry:/, '')
    .replace(/^registry:/, '')
    .replace(/-acp$/, '')
  if (name.startsWith('nuvro')) return 'nuvro'
  if (isEngineFamily(name)) return name
  return Object.hasOwn(otherNames, name) ? otherNames[name]! : ''
}
