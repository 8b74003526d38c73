import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { readSettings } from '../src/lib/application/settings'
import { accountOwner } from '../src/lib/backend/accountOwner'
import { LOOP_ENABLED_BY } from '../src/lib/memberRuns/tick/othersCredits'
import { createLoopWork } from '../src/lib/teamHub/loop/control/loopWork'
import type { Project } from '../src/types'
import { fakeMac } from '../test/fakes/mac/fakeMac'
import { writeTree } from '../test/support/cloudFolders/trees'
import { loopControlAtWork } from '../test/support/loopControlAtWork'
import { teamLoopAtWork } from '../test/support/teamLoopAtWork'

function onMac() {
  const mac = fakeMac()
  const loop = teamLoopAtWork(mac.env)
  mac.answer('launchctl', { when: 'print', status: 113 })
  return {
    ...loop,
    agent: async (args = '') =>
      (await loop.run('team-hub-loop-launch-agent', args)).line as Record<string, string>,
    changes: () =>
      mac.calls('launchctl').flatMap(({ args }) => (args[0]?.startsWith('boot') ? args.join(' ') : [])),
  }
}

const refusal = (start: string) => ({
  ok: false,
  error: expect.stringMatching(`^${start}.* requires --confirm`),
})

test('an agent that acts is installed, loaded and removed, and never without a confirmation', async () => {
  const { agent, changes, home } = onMac()
  writeTree(home, { '.nuvro/credentials.json': '{ "token": "t", "user_id": "ann" }' })
  expect(await agent('--install --execute')).toMatchObject(refusal('--execute'))
  expect(await agent()).toMatchObject({
    action: 'status',
    installed: false,
    loaded: false,
    intervalMinutes: 15,
    limit: 3,
  })

  const { plistPath, label } = await agent(
    '--install --execute --confirm-autonomy-policy --interval-minutes 5 --limit 2',
  )
  const plist = readFileSync(plistPath!, 'utf8')
  expect(plist).toContain('R&amp;D garden</string>\n    <string>--once</string>')
  // The next person to sign in doesn't pay for it.
  const ann = accountOwner({ ...readSettings({}), authToken: 't', userId: 'ann' })
  expect(plist).toContain(`<key>${LOOP_ENABLED_BY}</key>\n    <string>${ann}</string>`)
  expect(await agent()).toMatchObject({ installed: true, execute: true, intervalMinutes: 5, limit: 2 })
  expect(await agent('--load')).toMatchObject(refusal('--load'))

  await agent('--load --confirm-autonomy-policy')
  expect(await agent('--uninstall --unload')).toMatchObject({ action: 'uninstall', installed: false })
  const domain = `gui/${process.getuid?.()}`
  expect(changes()).toEqual([`bootstrap ${domain} ${plistPath}`, `bootout ${domain}/${label}`])
})

test('the agents of old workers are cleared away, and no others', async () => {
  const { agent, changes, home } = onMac()
  const folder = join(home, 'Library/LaunchAgents')
  writeTree(folder, {
    'example.tarquen.claude-frontend-worker.1.plist':
      '<string>/p/nuvro/runs/claude-frontend-worker/1.worker.sh</string>',
    'org.example.backup.plist': '',
  })
  expect(await agent()).toMatchObject({ staleWorkerLaunchAgents: [{ projectPath: '/p', promptPath: null }] })
  expect(await agent('--cleanup-stale-workers')).toMatchObject(refusal('--cleanup-stale-workers'))
  expect(await agent('--cleanup-stale-workers --confirm-stale-worker-cleanup')).toMatchObject({
    removedStaleWorkerLaunchAgentCount: 1,
    staleWorkerLaunchAgentCount: 0,
  })
  expect(changes()).toEqual([expect.stringMatching(/^bootout .*claude-frontend-worker\.1$/)])
  expect(existsSync(join(folder, 'org.example.backup.plist'))).toBe(true)
})

test('with its project a loop’s agent goes for good, also one that launchd doesn’t hold', async () => {
  const mac = fakeMac()
  const { run, projectPath, boundedRuns, durationRuns } = loopControlAtWork({ env: mac.env })
  await run('team-hub-loop-launch-agent', '--install')
  const { launchAgent } = boundedRuns
  const [work] = await createLoopWork({ durationRuns, launchAgent })({ path: projectPath } as Project)
  await work?.end?.()
  expect(await launchAgent.status(projectPath)).toMatchObject({ ok: true, installed: false })
})
