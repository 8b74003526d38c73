import type { Routes } from '../routing'

export const routes: Routes = {
  // Bob has just joined, and belongs to no business.
  'GET /api/business/workspace-picker': ({ person }) => ({ businesses: person.id === 'bob' ? [] : [acme] }),
}

const acme = {
  id: 'acme',
  workspace_id: 'acme-main',
  name: 'Acme',
  role: 'owner',
  auth_mode: 'nuvro',
  computer_status: 'running',
}
