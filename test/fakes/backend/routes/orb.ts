/** The desktop orb's missions. A mission is done as soon as somebody asks. */
import { refuse } from '../answers'
import type { Routes } from '../routing'

const missions = new Set<unknown>()

export const routes: Routes = {
  'POST /api/nuvro2/missions': ({ body }) => {
    missions.add(body.idempotency_key)
    return { task_id: body.idempotency_key }
  },
  // A mission's id is its key here, so "by-key" is answered too.
  'GET /api/nuvro2/missions/:id': ({ params, query }) => {
    const id = query.get('key') ?? decodeURIComponent(params.id!)
    return missions.has(id)
      ? { task_id: id, status: 'SUCCEEDED', result: { summary: 'Done, and noted in the log.' } }
      : refuse(404, 'No such mission.')
  },
}
