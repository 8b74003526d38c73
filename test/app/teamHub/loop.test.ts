import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { isPidAlive } from '../../../src/lib/base/process/processIdentity'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { launchForTest, startApplication } from '../../support/application'
import { writeTree } from '../../support/cloudFolders/trees'
import { answerQuestion, person, vineyard } from '../../support/person'
import { aMission } from '../../support/teamHub'

test('a loop that was left on runs its mission, and comes back after a restart until it is stopped', async () => {
  const [projectPath, tool] = [vineyard(), fakeNuvro()]
  writeTree(projectPath, { '.nuvro/state/missions.jsonl': `${JSON.stringify(aMission())}\n` })
  tool.answer({ 'mission run': { prints: { ok: true } } })
  const env = { ...tool.env, TARQUEN_FAKE_PICK_DIRECTORY: projectPath }
  const missionRuns = () => tool.calls().filter(({ args }) => args[0] === 'mission').length

  const first = await startApplication({ env })
  const flag = () => JSON.parse(readFileSync(join(first.home, '.tarquen/loop-state.json'), 'utf8'))
  await person(first.page).press('Add a folder')
  await person(first.page).composer.waitFor()
  const starting = first.inPage(async (tarquen, projectPath) => {
    const scope = 'team-hub-loop-execute'
    const { ticket = '', issuedAt = 0 } = await tarquen.createActionIntentTicket({
      kind: 'autonomy-policy',
      scope,
    })
    return tarquen.startTeamHubLoopDuration({
      projectPath,
      mode: 'infinity',
      execute: true,
      confirmAutonomyPolicy: { confirmed: true, source: 'renderer-autonomy-policy', scope, issuedAt, ticket },
    })
  }, projectPath)
  await answerQuestion(await first.otherWindow('Allow Nuvro action?'), 'Allow once')
  const { pid } = await starting
  await expect.poll(missionRuns).toBe(1)
  await first.quit()
  await expect.poll(() => isPidAlive(pid)).toBe(false)
  expect(flag()).toMatchObject({ on: true, pid })

  const second = await startApplication({ env, home: first.home })
  await expect.poll(missionRuns).toBe(2)
  await expect.poll(flag).toMatchObject({ on: true, resumedAt: expect.any(String) })
  expect(await second.inPage((tarquen, path) => tarquen.getTeamLoopPulse(path), projectPath)).toHaveProperty(
    'state',
  )
  const stop = await second.inPage((tarquen, path) => tarquen.stopTeamHubLoopDuration(path), projectPath)
  expect([stop, flag()]).toMatchObject([{ stopped: true }, { on: false }])
})

test('background work can’t start the application', async () => {
  expect(await launchForTest({ env: { NUVRO_BACKGROUND_CLI_ONLY: '1' } }).exited).toBe(1)
})
