import type { Routes } from '../routing'

export const routes: Routes = {
  'GET /api/business/workspace-picker': () => ({ businesses: [acme] }),
  'GET /api/business/:id/ai-computer/status': () => ({ status: 'running' }),
  'GET /api/ai-computer/user/status': () => ({ enabled: true, status: 'running', agent_id: 'agent-1' }),
}

const acme = { id: 'acme', workspace_id: 'acme-main', name: 'Acme', role: 'owner', auth_mode: 'nuvro' }
