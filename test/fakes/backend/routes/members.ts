import type { Routes } from '../routing'

export const routes: Routes = {
  'GET /api/members': ({ query }) => ({
    scope: query.get('scope'),
    scope_id: query.get('scope_id'),
    members: query.get('scope_id') === 'acme' ? [concierge, gardener] : [],
  }),
}

const concierge = {
  member_id: 'agent:concierge',
  runtime_agent_id: '5f0c2a9e-7d41-4b6a-9c35-0e8d1b7a6f42',
  member_type: 'agent',
  display_name: 'Concierge',
  role: 'Answers customers',
  status: 'active',
}

/** Has a folder on the business's computer, so it can take a job. */
const gardener = {
  runtime_agent_id: '0b9d6c1e-3a52-4f78-8e14-6c2f9a7d5b30',
  member_type: 'ai',
  scope: 'business',
  display_name: 'Gardener',
  role: 'Tends the beds',
  workspace_folder: 'gardener',
}
