/** The rows of the project list: new ones, and those of the file. */
import { randomInt } from 'node:crypto'
import { basename } from 'node:path'
import type { CloudWorkspace, Project } from '../../types'
import { type Fields, numberOf, textOf } from '../base/json/fields'
import { type FieldTypes, soundFields } from '../base/json/soundFields'

const LONGEST_LABEL = 80

const PROJECT: FieldTypes = {
  path: 'string',
  addedAt: 'number',
  detail: 'string',
  computerId: 'string',
  computerStatus: 'string',
  agentId: 'string',
  businessId: 'string',
  workspaceId: 'string',
  endpoint: 'string',
  owner: 'string',
}

/** A row of the file, made into one that screens can rely on. */
export function projectOf(row: Fields): Project {
  const id = textOf(row.id) || String(numberOf(row.id) ?? '')
  return {
    ...soundFields(row, PROJECT),
    id,
    kind: textOf(row.kind) || 'local',
    name: textOf(row.name) || basename(textOf(row.path)) || id,
  } as Project
}

export const createLocalProject = (path: string, now: number): Project => ({
  id: newId('p', now),
  kind: 'local',
  path,
  name: basename(path),
  addedAt: now,
})

export const createCloudProjectFromWorkspace = (workspace: CloudWorkspace, now: number): Project => ({
  id: newId('cloud', now),
  kind: 'cloud',
  name: workspace.name || 'Cloud workspace',
  computerId: workspace.id,
  computerType: workspace.type || 'cloud',
  computerStatus: workspace.status || 'unknown',
  agentId: workspace.agentId || '',
  businessId: workspace.businessId || '',
  workspaceId: workspace.workspaceId || '',
  authMode: workspace.authMode || 'platform',
  endpoint: workspace.endpoint || null,
  detail: workspace.detail || '',
  addedAt: now,
})

export const createPersonalCloudProject = (name: unknown, now: number): Project => ({
  id: newId(PERSONAL, now),
  kind: 'cloud',
  name: labelOf(name, LONGEST_LABEL) || 'My workspace',
  detail: 'Cloud chat. Add a Mac folder later when you want local files.',
  addedAt: now,
})

/** Whether the project is the person's alone: neither a business nor a cloud computer has a part in it. */
export const isPersonalCloudProject = ({ id, businessId, computerId, workspaceId }: Project): boolean =>
  PERSONAL_ID.test(id) && !businessId && !computerId && !workspaceId

/** A name as the person gave it, in a length that fits a row. */
export const labelOf = (given: unknown, longest: number): string =>
  [...String(given ?? '').trim()].slice(0, longest).join('')

const PERSONAL = 'personal'
const PERSONAL_ID = /^personal_[a-z\d_]+$/

/** Also the name of a folder, so it holds nothing but small letters, digits and underscores. */
const newId = (kind: string, now: number): string =>
  `${kind}_${now.toString(36)}_${randomInt(36 ** 5)
    .toString(36)
    .padStart(5, '0')}`
