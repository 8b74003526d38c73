import { realpathSync } from 'node:fs'
import { join } from 'node:path'
import type { DemoArea } from '../area'

const notes = {
  'README.md': '# Garden\n\nValves, sensors and notes for the beds behind the house.\n',
  'garden/valves.ts': 'export interface Bed {\n  name: string\n  moisture: number\n}\n',
  'notes/seeds.md': '# Seeds\n\n| Plant | Sow in |\n|:--|:--|\n| Broad beans | February |\n| Kale | May |\n',
}

export const demo: DemoArea = {
  lay({ home, project, write }) {
    for (const [file, text] of Object.entries(notes)) write(`garden/${file}`, text)
    write('recipes/README.md', '# Recipes\n\nWhat becomes of the harvest.\n')
    // For the folder search to find.
    write('Projects/bird-feeder/README.md', '# Bird feeder\n')
    const recipes = { ...project, id: 'p_recipes', name: 'recipes', path: join(home, 'recipes') }
    const acme = {
      id: 'p_acme',
      kind: 'cloud',
      name: 'Acme',
      addedAt: project.addedAt,
      computerId: 'business:acme',
      businessId: 'acme',
      workspaceId: 'acme-main',
    }
    write('.tarquen/projects.json', [project, recipes, acme])
    write('.tarquen/trusted-folders.json', { [join(realpathSync(home), 'garden')]: { trusted: true } })
  },
}
