import type { Routes } from '../routing'

export const routes: Routes = {
  'GET /api/business/workspace-picker': () => ({ businesses: [acme] }),
}

const acme = {
  id: 'acme',
  workspace_id: 'acme-main',
  name: 'Acme',
  role: 'owner',
  auth_mode: 'nuvro',
  computer_status: 'running',
}
