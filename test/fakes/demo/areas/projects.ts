import type { DemoArea } from '../area'

const notes = {
  'README.md': '# Garden\n\nValves, sensors and notes for the beds behind the house.\n',
  'garden/valves.ts': 'export interface Bed {\n  name: string\n  moisture: number\n}\n',
  'notes/seeds.md': '# Seeds\n\n| Plant | Sow in |\n|:--|:--|\n| Broad beans | February |\n| Kale | May |\n',
}

export const demo: DemoArea = {
  lay({ project, write }) {
    for (const [file, text] of Object.entries(notes)) write(`garden/${file}`, text)
    write('.tarquen/projects.json', [project])
  },
}
