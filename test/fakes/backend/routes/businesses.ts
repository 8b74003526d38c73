/** The person's businesses in full, and the texts that a project publishes into one's workspace. */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { pathIsUnder } from '../../../../src/lib/base/files/pathIsUnder'
import type { Routes } from '../routing'

export const routes: Routes = {
  'GET /api/business/': () => [{ id: 'acme', workspace_id: 'acme-main', name: 'Acme', member_count: 3 }],
  'POST /api/business/:id/workspaces/:workspace/sync': ({ body, computers, params }) => {
    const { folder } = computers.ofBusiness(params.id)
    const results = (body.files as { path: string; content: string }[]).map(({ path, content }) => {
      const file = join(folder, path)
      if (!pathIsUnder(file, folder)) return { path, status: 'error' }
      mkdirSync(dirname(file), { recursive: true })
      writeFileSync(file, content)
      return { path, status: 'written' }
    })
    return { results, errors: results.filter(({ status }) => status === 'error').length }
  },
}
