import type { WorldFeatureFile } from '../../types'
import { isSlug } from './text'

export const STAGE_FILES: readonly WorldFeatureFile[] = ['idea.md', 'build.md', 'validate.md']
export const FEATURES_PREFIX = 'nuvro/features/'
export const MOST_FEATURES = 60
export const LARGEST_STAGE_FILE = 16_384

/** A key is the path of a feature's folder below `nuvro/features/`. */
export function validKey(key: unknown): key is string {
  if (typeof key !== 'string' || key.length > 160) return false
  const parts = key.split('/')
  return parts.length <= 4 && parts.every(part => isSlug(part, 48))
}

/** The keys of all places around this one, outermost first, and its own. */
export const keyChain = (key: string): string[] =>
  key.split('/').map((_, depth, parts) => parts.slice(0, depth + 1).join('/'))
