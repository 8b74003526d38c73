import { existsSync, readFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { expect, test } from 'vitest'
import { fakeMac } from '../../../../test/fakes/mac/fakeMac'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { type AgentStep, changeLaunchAgent, renewLaunchAgents } from './changeLaunchAgent'
import { createLaunchctl, launchAgentLogs, launchAgentPath, launchAgentPlist } from './launchAgent'

const label = 'example.nuvro.ada'

function agentOnAMac() {
  const [mac, home] = [fakeMac(), temporaryFolder()]
  const path = launchAgentPath(home, label)
  const launchctl = createLaunchctl(mac.machine.program('launchctl'))
  return {
    mac,
    home,
    launchctl,
    /** What the file says, and what runs. */
    both: () => [readFileSync(path, 'utf8'), mac.loadedAgent(label)],
    change(intervalMinutes: number, ...steps: AgentStep[]) {
      const plist = launchAgentPlist({
        ...{ label, home, intervalMinutes, runAtLoad: false },
        programArguments: ['/node/24.1/bin/node', '/R&D/dist/scripts/runner.js'],
        environment: { PATH: '/node/24.1/bin:/bin' },
      })
      return changeLaunchAgent({ home, label, path, plist }, step => steps.includes(step), launchctl)
    },
  }
}

test('a new interval reaches the agent that is loaded, and the same one leaves it alone', async () => {
  const { mac, home, both, change } = agentOnAMac()
  await change(15, 'install', 'load')
  expect(existsSync(dirname(launchAgentLogs(home, label).out))).toBe(true)
  expect(await change(30, 'install', 'load')).toMatchObject({ ok: true })
  for (const plist of both()) expect(plist).toContain('<integer>1800</integer>')

  const changes = () => mac.calls('launchctl').filter(({ args }) => args[0] !== 'print').length
  const before = changes()
  expect(await change(30, 'install', 'load')).toMatchObject({ ok: true })
  expect(await change(30, 'load')).toMatchObject({ ok: true })
  expect(changes()).toBe(before)
})

test('a run that is under way is not ended by a change, which says so', async () => {
  const { mac, both, change } = agentOnAMac()
  await change(15, 'install', 'load')
  mac.answer('launchctl', { when: 'print', stdout: `${label} = {\n\tstate = running\n\tpid = 4711\n}` })
  expect(await change(30, 'install', 'load')).toMatchObject({
    ok: false,
    stderr: expect.stringMatching(/^A run is under way/),
  })
  for (const plist of both()) expect(plist).toContain('<integer>900</integer>')
})

test('after an update of Node.js the agents of this application run on the new one', async () => {
  const { home, launchctl, both, change } = agentOnAMac()
  await change(15, 'install', 'load')
  const renewed = async (scripts: string, path: string) => {
    await renewLaunchAgents({ home, scripts, nodeBin: '/node/24.2/bin/node', path }, launchctl)
    return both().map(plist => [/<string>(\/node.*)</.exec(plist)?.[1], /<string>(.*:.*)</.exec(plist)?.[1]])
  }
  const old = ['/node/24.1/bin/node', '/node/24.1/bin:/bin']
  expect(await renewed('/another/dist/scripts', '/bin')).toEqual([old, old])
  // Started from a link it knows fewer folders.
  const narrow = ['/node/24.2/bin/node', '/node/24.1/bin:/bin']
  expect(await renewed('/R&D/dist/scripts', '/bin')).toEqual([narrow, narrow])
  const wide = ['/node/24.2/bin/node', '/node/24.2/bin:/bin']
  expect(await renewed('/R&D/dist/scripts', '/node/24.2/bin:/bin')).toEqual([wide, wide])
})
