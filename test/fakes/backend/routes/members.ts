import type { Routes } from '../routing'

export const routes: Routes = {
  'GET /api/members': ({ query }) => ({ members: query.get('scope_id') === 'acme' ? [concierge] : [] }),
}

const concierge = {
  member_id: 'agent:concierge',
  runtime_agent_id: '5f0c2a9e-7d41-4b6a-9c35-0e8d1b7a6f42',
  member_type: 'agent',
  display_name: 'Concierge',
  role: 'Answers customers',
  status: 'active',
}
