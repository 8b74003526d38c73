import type { FeedSource } from '../../types'
import { recordOf, trimmedTextOf } from '../base/json/fields'

/** `key` names it in every table that is kept for each source. */
export type KeyedSource = FeedSource & { key: string }
export type LocalSource = Extract<KeyedSource, { kind: 'local' }>
export type CloudSource = Extract<KeyedSource, { kind: 'cloud' }>

const BUSINESS_ID = /^[a-z\d][\w-]{0,63}$/i

/** The source that a request names. Whether its folder is a project is checked where a command runs. */
export function normalizeSource(raw: unknown): KeyedSource | null {
  const fields = recordOf(raw)
  const [projectPath, businessId] = [trimmedTextOf(fields.projectPath), trimmedTextOf(fields.businessId)]
  if (fields.kind === 'local' && projectPath) return localSource(projectPath)
  if (fields.kind !== 'cloud' || !BUSINESS_ID.test(businessId)) return null
  return { kind: 'cloud', businessId, key: `cloud:${businessId}` }
}

export const localSource = (projectPath: string): LocalSource => ({
  kind: 'local',
  projectPath,
  key: `local:${projectPath}`,
})
