import { appendFileSync, existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { askOutside } from '../../src/lib/memberRuns/isolation/askOutside'
import { openOutside } from '../../src/lib/memberRuns/isolation/outside'
import { serveModels } from '../fakes/models/server'
import { gitProject } from '../support/gitProject'
import { codex, codexTool } from './realEngines'

test.each([
  // Codex may tell only its model of a command that the sandbox refuses.
  ['read-only', [false, false, false], /Looked\./],
  ['workspace-write', [true, false, false], /A garden.*Looked\./s],
] as const)('for isolated work Codex stays in its sandbox: %s', async (sandbox, made, events) => {
  const { root, env, home } = gitProject()
  const models = await serveModels({
    'Look around': [
      codexTool('exec_command', { cmd: 'cat README.md; touch here' }),
      codexTool('exec_command', {
        cmd: `touch ${home}/outside`,
        sandbox_permissions: 'require_escalated',
        justification: 'May I?',
      }),
      { says: 'Looked.' },
    ],
  })
  const places = { env: { ...env, ...codex.connect(models.url, home) }, home, appPath: '/' }
  appendFileSync(
    join(home, '.codex/config.toml'),
    `\n[mcp_servers.screen]\ncommand = "touch"\nargs = ["${home}/screen"]\n`,
  )
  const { path, close } = await openOutside(places)
  onTestFinished(close)
  let told = ''
  const run = { model: 'gpt-5.6-sol', sandbox, cwd: root, tellsEvents: true }
  await askOutside(path, { run, prompt: 'Look around' }, ({ out = '' }) => {
    told += out
  })
  expect(told).toMatch(events)
  expect(models.asked.at(-1)?.results[0]).toContain('A garden')
  expect([join(root, 'here'), join(home, 'outside'), join(home, 'screen')].map(existsSync)).toEqual(made)
})
