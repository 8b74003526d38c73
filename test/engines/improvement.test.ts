import { execSync } from 'node:child_process'
import { rmSync } from 'node:fs'
import { dirname } from 'node:path'
import { expect, test } from 'vitest'
import { openChat } from './openChat'
import { codex } from './realEngines'

test('Codex takes the arguments and the instructions of an improvement run', async () => {
  const { app, models, project, decide } = await openChat(
    { ...codex, settings: { TARQUEN_SHOW_INTERNAL_RECEIPTS: '1' } },
    { 'Make one small': [{ says: 'All is well.' }] },
  )
  execSync('git init -q; git -c user.name=Ada -c user.email=a@example.com commit --allow-empty -m a', {
    cwd: project,
  })
  const running = app().inPage(
    (tarquen, projectPath) => tarquen.runLocalCodexImprovement({ projectPath }),
    project,
  )
  await decide('Allow Nuvro action?', 'Allow once')
  const run = await running
  if (run.worktreePath) rmSync(dirname(run.worktreePath), { recursive: true })
  expect(run).toMatchObject({ codexStatus: 'passed', status: 'no_change' })
  expect(models.asked).toHaveLength(1)
})
