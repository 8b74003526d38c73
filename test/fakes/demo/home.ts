import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Project } from '../../../src/types'
import { demoAreas } from './area'

/** The home folder of somebody who has signed in and worked in one project. Later changes in it stay. */
export function layDemoHome(home: string, now = Date.now()): void {
  const write = (file: string, content: unknown) => {
    const path = join(home, file)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, typeof content === 'string' ? content : JSON.stringify(content, null, 2), {
      mode: 0o600,
    })
  }
  const project: Project = {
    id: 'p_demo',
    kind: 'local',
    path: join(home, 'garden'),
    name: 'garden',
    addedAt: now,
  }
  for (const { name, lay, renew } of demoAreas) {
    // Noted for each area, so that new areas also show in an older demo.
    const laid = `.demo/${name}`
    if (!existsSync(join(home, laid))) lay?.({ home, project, now, write })
    write(laid, '')
    renew?.({ home, project, now, write })
  }
}
