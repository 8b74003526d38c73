import { join } from 'node:path'
import { expect, test } from 'vitest'
import { serveModels } from '../fakes/models/server'
import { fakeNuvroBin } from '../fakes/nuvro/fakeNuvro'
import { ADA_BRANCH, EXECUTE, ticksAtWork } from '../support/ticks/ticksAtWork'
import { claudeCode, codex, codexTool } from './realEngines'

const COMMIT = 'git commit -qam "Water the roses"'

test.each([
  ['claude', claudeCode, claudeCode.run(COMMIT)],
  // It runs without a sandbox here, and may not ask to leave one.
  ['codex', codex, codexTool('exec_command', { cmd: COMMIT })],
])('a whole tick on %s edits and commits in the worktree', async (agent, engine, commit) => {
  const { start, home, project, read } = await ticksAtWork({
    'roses.md': 'dry\n',
    'nuvro/team/ada/MISSION.md': '## North Star\nWater the roses\n',
  })
  const file = join(home, '.agent-worktrees/garden/ada-operate/roses.md')
  const models = await serveModels({
    'You are the Nuvro team member "ada"': [
      ...engine.replaceLine(file, 'dry', 'wet'),
      commit,
      { says: 'Watered.' },
    ],
  })
  const args = ['ada', '--json', ...EXECUTE, '--agent', agent, '--nuvro-bin', fakeNuvroBin]
  expect(await start(args, engine.connect(models.url, home)).ended).toMatchObject({
    exit: 0,
    status: 'operated',
    selected_target: 'Water the roses',
    agent: { engine: agent, output: expect.stringContaining('Watered.') },
    run_progress: { real_change: true },
  })
  expect([project.run('show', `${ADA_BRANCH}:roses.md`), read('roses.md')]).toEqual(['wet', 'dry\n'])
})
