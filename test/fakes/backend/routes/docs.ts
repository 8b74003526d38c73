/** Published documents, and the files of a person's Drive. A page has been seen by two people as soon as it is up. */
import { randomUUID } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { refuse } from '../answers'
import type { Answer, RoutedCall, Routes } from '../routing'

interface SharedPage {
  id: string
  share_token: string
  owner: string
  updated_at: string
  source_md?: unknown
}

const pages = new Map<unknown, SharedPage>()
let pagesFile: string | undefined
const driveFiles = new Set<string>()

/** From now on the pages outlast this process, as the documents do that lead to them. */
export function keepPagesIn(file: string): void {
  pagesFile = file
  if (!existsSync(file)) return
  for (const [key, page] of JSON.parse(readFileSync(file, 'utf8'))) pages.set(key, page)
}

export const routes: Routes = {
  'POST /api/apps/deck-share': share,
  'PATCH /api/apps/:id': onPage(() => ({ ok: true })),
  'GET /api/apps/:id/source': onPage(({ source_md, updated_at }) => ({ source_md, updated_at })),
  'GET /api/apps/:id/analytics': onPage(({ updated_at }) => ({
    views: 5,
    unique_visitors: 2,
    signed_in_count: 1,
    last_view_at: updated_at,
  })),
  'GET /api/apps/:id/users': onPage(({ updated_at: at }) => ({
    users: [
      { user_id: 'ben', email: 'ben@example.com', first_seen_at: at, last_seen_at: at, view_count: 4 },
      { first_seen_at: at, last_seen_at: at, view_count: 1 },
    ],
  })),

  'POST /api/integrations/google-drive/files': () => {
    const id = randomUUID()
    driveFiles.add(id)
    return { file: { id } }
  },
  'PUT /api/integrations/google-drive/files/:id': ({ params: { id = '' } }) =>
    driveFiles.has(id) ? { id } : refuse(404, 'File not found'),
}

function share({ body, person }: RoutedCall): Answer {
  const known = pages.get(body.share_token)
  if (body.share_token && known?.owner !== person.id) return refuse(404, 'No page has this token.')
  const { id = randomUUID(), share_token = randomUUID().slice(0, 8) } = known ?? {}
  const updated_at = new Date().toISOString()
  const page = { id, share_token, owner: person.id, updated_at, source_md: body.source_md }
  pages.set(id, page).set(share_token, page)
  if (pagesFile) writeFileSync(pagesFile, JSON.stringify([...pages]))
  return { id, share_token }
}

function onPage(answer: (page: SharedPage) => Answer) {
  return ({ params, person }: RoutedCall) => {
    const page = pages.get(params.id)
    return page?.owner === person.id ? answer(page) : refuse(404, 'Not found')
  }
}
