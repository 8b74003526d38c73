import { join } from 'node:path'
import { keepPagesIn } from '../../backend/routes/docs'
import type { DemoArea } from '../area'

const WATERING = `# The watering plan

Each bed gets water when its sensor asks for it, and **never after ten**. What is sown where stands in *seeds.md*.

## Before May

- [x] Replace the valve of the bean bed
- [ ] Move the second sensor out of the shade
- [ ] Try a week without the timer

| Bed | Dry below | Minutes |
| :-- | --: | --: |
| Beans | 30 % | 12 |
| Kale | 35 % | 8 |

> A wet morning counts as one watering.

---

## If the pump stops

1. Close the main tap
2. Run \`valves reset\`
3. Open the beds one by one
`

const JOURNAL = `# Journal

## April

The first beans are up. Slugs found the kale on the same night.
`

/** For quick open to find. */
export const demo: DemoArea = {
  lay({ write }) {
    write('garden/notes/watering-plan.md', WATERING)
    write('garden/notes/journal.md', JOURNAL)
  },
  start({ home }) {
    keepPagesIn(join(home, '.published-pages.json'))
    return {}
  },
}
