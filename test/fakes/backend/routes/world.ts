import type { Routes } from '../routing'

const STOREFRONTS = [
  {
    slug: 'seed-swap',
    name: 'Seed Swap',
    description: 'Old varieties, by the spoonful.',
    team: ['ida', 'tom'],
  },
  {
    slug: 'the-potting-shed',
    name: 'The Potting Shed',
    note: 'Opens in spring.',
    team: ['ada'],
    is_mine: true,
  },
]

export const routes: Routes = { 'GET /api/world/places': () => ({ storefronts: STOREFRONTS }) }
