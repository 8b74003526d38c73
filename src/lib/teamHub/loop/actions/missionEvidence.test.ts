import { expect, test } from 'vitest'
import { gitProject } from '../../../../../test/support/gitProject'
import { watchForWork } from './missionEvidence'

const notes = { 'nuvro/team/ada/now.md': 'Nothing to do', 'nuvro/runs/mission.json': '{}' }

test('a turn has worked when a file or a task of its member changed, on whatever branch, and not by its notes', async () => {
  const { root, env, project } = gitProject({ 'beans.md': 'Beans' })
  const turns: [string, () => void, boolean][] = [
    ['notes', () => project.write(notes), false],
    ['committed notes', () => project.commit(notes), false],
    ['an edit', () => project.write({ 'beans.md': 'Beans\nSown' }), true],
    ['an edit of the same file', () => project.write({ 'beans.md': 'Beans\nSown\nWatered' }), true],
    [
      'a commit elsewhere',
      () => {
        project.run('worktree', 'add', '-b', 'ada', '../ada')
        project.run('-C', '../ada', 'commit', '--allow-empty', '-m', 'Nothing')
        project.run('-C', '../ada', 'rm', 'beans.md')
        project.run('-C', '../ada', 'commit', '-m', 'Harvest')
      },
      true,
    ],
    [
      'a task',
      () =>
        project.write({
          '.nuvro/state/tasks.projection.json': '{"tasks":[{"id":"t","claimed_by":"ada","status":"done"}]}',
        }),
      true,
    ],
  ]
  for (const [what, work, hasWorked] of turns) {
    const tells = await watchForWork(root, 'ada', env)
    work()
    expect(await tells(), what).toBe(hasWorked)
  }
})
