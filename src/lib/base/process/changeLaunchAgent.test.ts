import { existsSync, readFileSync, rmSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeMac } from '../../../../test/fakes/mac/fakeMac'
import { writeTree } from '../../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { type AgentStep, changeLaunchAgent } from './changeLaunchAgent'
import { createLaunchctl, launchAgentLogs, launchAgentPath, launchAgentPlist } from './launchAgent'
import { renewLaunchAgents } from './renewLaunchAgents'

const label = 'example.nuvro.ada'

function agentOnAMac() {
  const [mac, home] = [fakeMac(), temporaryFolder()]
  const path = launchAgentPath(home, label)
  const launchctl = createLaunchctl(mac.machine.program('launchctl'))
  const [copy, project] = [join(home, 'R&D/dist/scripts'), join(home, 'Gärten & <Höfe>')]
  writeTree(home, { 'R&D/dist/scripts/runner.js': '', 'Gärten & <Höfe>/README.md': '' })
  return {
    mac,
    home,
    path,
    copy,
    project,
    /** What the file says, and what runs. */
    both: () => [readFileSync(path, 'utf8'), mac.loadedAgent(label)],
    change(intervalMinutes: number, ...steps: AgentStep[]) {
      const plist = launchAgentPlist({
        ...{ label, home, intervalMinutes, runAtLoad: false },
        programArguments: ['/node/24.1/bin/node', join(copy, 'runner.js'), '--project', project],
        environment: { PATH: '/node/24.1/bin:/bin' },
      })
      return changeLaunchAgent({ home, label, path, plist }, step => steps.includes(step), launchctl)
    },
    renew: (scripts: string, PATH = '/bin', nodeBin = '/node/24.2/bin/node') =>
      renewLaunchAgents(home, { scripts, nodeBin, environment: { PATH, BACKEND: 'R&D' } }, launchctl),
  }
}

test('a new interval reaches the agent that is loaded, and the same one leaves it alone', async () => {
  const { mac, home, both, change } = agentOnAMac()
  await change(15, 'install', 'load')
  expect(existsSync(dirname(launchAgentLogs(home, label).out))).toBe(true)
  expect(await change(30, 'install', 'load')).toMatchObject({ loaded: true, refusal: '' })
  for (const plist of both()) expect(plist).toContain('<integer>1800</integer>')

  const changes = () => mac.calls('launchctl').filter(({ args }) => args[0] !== 'print').length
  const before = changes()
  for (const steps of [['install', 'load'], ['load']] as const)
    expect(await change(30, ...steps)).toMatchObject({ launchctl: { ok: true } })
  expect(changes()).toBe(before)
})

test.each([
  ['a run is under way', { when: 'print', stdout: `${label} = {\n\tpid = 4711\n}` }, /^A run is under way/],
  ['launchd keeps the old one', { when: 'bootout', status: 36, stderr: 'In progress' }, /^macOS .* \(In pro/],
])('while %s, a change is refused whole', async (_, answer, refusal) => {
  const { mac, both, change } = agentOnAMac()
  await change(15, 'install', 'load')
  mac.answer('launchctl', answer)
  for (const _again of [1, 2])
    expect(await change(30, 'install', 'load')).toMatchObject({ refusal: expect.stringMatching(refusal) })
  for (const plist of both()) expect(plist).toContain('<integer>900</integer>')
})

test('what the person hasn’t loaded, or has unloaded, no login loads', async () => {
  const { mac, path, change } = agentOnAMac()
  /** As launchd does with each file of the folder. */
  const login = () => createLaunchctl(mac.machine.program('launchctl')).bootstrap(path)
  await change(15, 'install')
  // launchd takes no file that a group may change.
  expect(statSync(path).mode & 0o777).toBe(0o644)
  expect(await login()).toMatchObject({ ok: false })
  expect(await change(15, 'load')).toMatchObject({ loaded: true })
  expect(await change(15, 'unload')).toMatchObject({ loaded: false })
  expect(await login()).toMatchObject({ ok: false })
})

test('after an update of Node.js, or a move of the application, its agents run what is there now', async () => {
  const { home, copy, both, change, renew } = agentOnAMac()
  await change(15, 'install', 'load')
  const run = (node: string, scripts: string, path: string) => {
    const strings = [node, join(scripts, 'runner.js').replace('&', '&amp;'), path]
    for (const plist of both())
      for (const text of strings) expect(plist).toContain(`<string>${text}</string>`)
  }
  const moved = join(home, 'moved/dist/scripts')
  writeTree(moved, { 'runner.js': '' })
  await renew(moved)
  run('/node/24.1/bin/node', copy, '/node/24.1/bin:/bin')
  // Started from a link it knows fewer folders.
  await renew(copy)
  run('/node/24.2/bin/node', copy, '/node/24.1/bin:/bin')
  expect(both()[1]).toContain('    <key>BACKEND</key>\n    <string>R&amp;D</string>\n  </dict>')
  rmSync(copy, { recursive: true })
  await renew(moved, '/node/24.2/bin:/bin', '/opt/homebrew/Cellar/node@24/24.2.0/bin/node')
  run('/opt/homebrew/opt/node@24/bin/node', moved, '/node/24.2/bin:/bin')
})

test('an agent whose project has gone goes too', async () => {
  const { project, path, copy, mac, change, renew } = agentOnAMac()
  await change(15, 'install', 'load')
  rmSync(project, { recursive: true })
  await renew(copy)
  expect([existsSync(path), mac.calls('launchctl').at(-1)?.args[0]]).toEqual([false, 'bootout'])
})
