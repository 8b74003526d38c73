import type { Routes } from '../routing'

export const openRoutes: Routes = {
  'GET /api/health': () => ({ ok: true }),
  // Heard by the program that runs by hand.
  'GET /fake/next': () => ({ ok: true }),
}
