/** Where the notes behind the opening line are read: in the project's folder, or in the business's workspace. */
import { createHash } from 'node:crypto'
import { join } from 'node:path'
import type { BackendClient } from '../../backend/backendClient'
import { businessRows } from '../../backend/businessRows'
import { workspaceRoute } from '../../backend/workspaceRoute'
import { isRecent, MINUTE_MS } from '../../base/durations'
import { recordOf, textOf } from '../../base/json/fields'
import { readFilePrefix } from '../../projects/ownFiles'
import type { SignIn } from '../business/backendCall'
import { rememberNewest } from '../rememberNewest'
import { MAX_NOTES_BYTES, openingLine } from './openingLine'

const CACHE_AGE = 5 * MINUTE_MS
const CACHE_ENTRIES = 24

/** Fails when the notes can't be read. */
export async function readLocalOpening(root: string | null, now: number): Promise<string | null> {
  if (!root) return null
  return openingLine(await readFilePrefix(join(root, 'nuvro/now.md'), MAX_NOTES_BYTES + 1), now)
}

export interface CloudOpeningNeeds {
  signIn: SignIn
  backend: Pick<BackendClient, 'apiJson' | 'workspacePickerJson'>
  now: () => number
}

/** The opening never waits for the backend: a `warm` call reads the line, and the calls after it get it. */
export function createCloudOpening({ signIn, backend, now }: CloudOpeningNeeds) {
  const kept = new Map<string, { at: number; line: string | null }>()

  return async (businessId: string, warm: boolean): Promise<string | null> => {
    const { backendUrl, authToken: token } = await signIn()
    if (!token) return null
    const key = createHash('sha256')
      .update(JSON.stringify([backendUrl, token, businessId]))
      .digest('hex')
    const known = kept.get(key)
    if (known && isRecent(known.at, CACHE_AGE, now())) return known.line
    if (!warm) return null

    // Noted first, so that neither a failure nor a second call asks the backend again.
    const entry = { at: now(), line: null as string | null }
    rememberNewest(kept, key, entry, CACHE_ENTRIES)
    const picker = await backend.workspacePickerJson(backendUrl, token)
    const workspaceId = textOf(businessRows(picker)?.find(({ id }) => id === businessId)?.workspace_id)
    if (!workspaceId) return null
    const route = `${workspaceRoute({ businessId, workspaceId })}/file?path=%2Fnuvro%2Fnow.md`
    const notes = await backend.apiJson(backendUrl, route, { token, timeoutMs: 10_000 })
    entry.line = openingLine(recordOf(notes).content, now())
    return null
  }
}
