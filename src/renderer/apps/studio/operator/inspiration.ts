/** What the person likes about some music, as traits that can be used without copying it. */
import { listOf, numberOf, recordOf } from '../../../../lib/base/json/fields'
import { jsonOf } from '../../../../lib/base/json/json'

export interface Trait {
  id: string
  label: string
  description: string
  enabled: boolean
  /** From 0 to 100. */
  weight: number
}

export interface InspirationProfile {
  version: 1
  name: string
  sourceNotes: string
  traits: Trait[]
}

const TRAITS: [id: string, label: string, description: string, enabled: boolean, weight: number][] = [
  ['pocket', 'Deep pocket', 'the bass answers the kick instead of doubling it', true, 70],
  ['space', 'Negative space', 'rests carry as much of the groove as notes', true, 60],
  ['grit', 'Warm grit', 'saturation in the mids over a clean sub', true, 45],
  ['glide', 'Glide', 'short slides into the strong notes', false, 40],
  ['tension', 'Slow tension', 'one small change every four bars', false, 50],
]

export const DEFAULT_PROFILE: InspirationProfile = {
  version: 1,
  name: 'Late-night groove',
  sourceNotes: '',
  traits: TRAITS.map(([id, label, description, enabled, weight]) => ({
    id,
    label,
    description,
    enabled,
    weight,
  })),
}

export const profileName = ({ name }: InspirationProfile): string => name.trim() || 'Untitled inspiration'

export function storedProfile(text: string): InspirationProfile {
  const { version, name, sourceNotes, traits } = recordOf(jsonOf(text))
  if (version !== 1) return DEFAULT_PROFILE
  return {
    version,
    name: typeof name === 'string' ? name : DEFAULT_PROFILE.name,
    sourceNotes: typeof sourceNotes === 'string' ? sourceNotes : DEFAULT_PROFILE.sourceNotes,
    traits: DEFAULT_PROFILE.traits.map(trait => {
      const { enabled, weight } =
        listOf(traits)
          .map(recordOf)
          .find(({ id }) => id === trait.id) ?? {}
      return {
        ...trait,
        enabled: typeof enabled === 'boolean' ? enabled : trait.enabled,
        weight: Math.min(100, Math.max(0, Math.round(numberOf(weight) ?? trait.weight))),
      }
    }),
  }
}
