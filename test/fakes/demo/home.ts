import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Project } from '../../../src/types'
import { signInOf } from '../backend/tokens'
import { demoChats } from './chats'

const notes = {
  'README.md': '# Garden\n\nValves, sensors and notes for the beds behind the house.\n',
  'garden/valves.ts': 'export interface Bed {\n  name: string\n  moisture: number\n}\n',
  'notes/seeds.md': '# Seeds\n\n| Plant | Sow in |\n|:--|:--|\n| Broad beans | February |\n| Kale | May |\n',
}

/** The home folder of somebody who has signed in and worked in one project. What they did with it since stays. */
export function layDemoHome(home: string, now = Date.now()): void {
  const write = (file: string, content: unknown) => {
    const path = join(home, file)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, typeof content === 'string' ? content : JSON.stringify(content, null, 2), {
      mode: 0o600,
    })
  }
  write('.nuvro/credentials.json', signInOf('ann'))
  if (existsSync(join(home, '.tarquen/projects.json'))) return
  const project: Project = {
    id: 'p_demo',
    kind: 'local',
    path: join(home, 'garden'),
    name: 'garden',
    addedAt: now,
  }
  for (const [file, text] of Object.entries(notes)) write(join('garden', file), text)
  for (const chat of demoChats(project.id, now)) write(`.tarquen/threads/${project.id}/${chat.id}.json`, chat)
  write('.tarquen/projects.json', [project])
}
