import { spawnSync } from 'node:child_process'
import type { DemoArea } from '../area'

/** "Improve once" needs a repository with a commit. Without git it says so. */
export const demo: DemoArea = {
  lay({ project, write }) {
    write('garden/.gitignore', '.nuvro/\n')
    const git = (...args: string[]) => spawnSync('git', args, { cwd: project.path }).status === 0
    const ann = ['-c', 'user.name=Ann', '-c', 'user.email=ann@nuvro.example', '-c', 'commit.gpgsign=false']
    if (git('init') && git('add', '.gitignore')) git(...ann, 'commit', '-m', 'Begin the garden')
  },
}
