import type { Routes } from '../routing'

export const openRoutes: Routes = {
  'GET /api/desktop/models': () => ({
    engines: { claude: { models: [{ id: 'claude-opus-6' }], recommended: 'claude-sonnet-5-5' } },
  }),
}
