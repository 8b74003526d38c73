import { once } from 'node:events'
import { mkdirSync, realpathSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { fakeMac } from '../../../../test/fakes/mac/fakeMac'
import { fakeNuvroBin } from '../../../../test/fakes/nuvro/fakeNuvro'
import { nuvroCliAtWork } from '../../../../test/support/nuvroCliAtWork'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { detectMachine } from '../../base/machine'
import { isPidAlive } from '../../base/process/processIdentity'
import { findRunning } from './findRunning'
import { createOrbServers, type OrbServersNeeds } from './orbServers'
import { pickCli } from './pickCli'

function serversAtWork(more: Partial<OrbServersNeeds> = {}, variables = {}) {
  const root = realpathSync(temporaryFolder())
  const { tool, env, nuvroCli } = nuvroCliAtWork(root)
  const cli = {
    bins: () => [fakeNuvroBin],
    launch: nuvroCli.nuvroCliLaunchAsync,
    env: () => ({ ...env, ...variables }),
  }
  const servers = createOrbServers({
    ...cli,
    machine: detectMachine({}),
    mayStartTeam: async () => true,
    stateDir: join(root, 'orb'),
    ...more,
  })
  onTestFinished(() => void servers.stopAll())
  const started = () => tool.calls().flatMap(({ args, pid }) => (args[1] === 'phone' ? pid : []))
  const haveGone = () => expect.poll(() => started().some(isPidAlive), { timeout: 10_000 }).toBe(false)
  return { root, tool, cli, servers, started, haveGone }
}

test('a workspace gets one server, a new one when it has died, and none once the quit has begun', async () => {
  const { root, servers, started, haveGone } = serversAtWork()
  const [first, second] = await Promise.all([servers.ensure(root), servers.ensure(`${root}/.`)])
  expect([first, second]).toEqual([expect.objectContaining({ ok: true, reused: false }), first])
  expect(await servers.ensure(root)).toEqual({ ...first, reused: true })
  expect(started()).toHaveLength(1)

  process.kill(started()[0]!, 'SIGKILL')
  await haveGone()
  // The end of a process is reported a moment after it.
  await expect.poll(() => servers.ensure(root)).toMatchObject({ ok: true, reused: false })
  expect(servers.keys()).toHaveLength(2)

  const overtaken = servers.ensure(temporaryFolder())
  expect(servers.stopAll()).toBe(1)
  expect(await overtaken).toMatchObject({ line: 'The orb stopped before it was ready.' })
  await haveGone()
  expect(started()).toHaveLength(2)
})

test('a folder that the person doesn’t trust gets no server', async () => {
  const { root, servers, started } = serversAtWork({ mayStartTeam: async () => false })
  expect(await servers.ensure(root)).toMatchObject({ reason: 'not_trusted', installCommand: '' })
  expect(started()).toEqual([])
})

test("the person's own server is adopted and left running, but not by a nested project", async () => {
  const own = serversAtWork()
  const running = await own.servers.ensure(own.root)
  const linksFile = join(own.root, 'links.json')
  writeFileSync(linksFile, JSON.stringify({ [own.root]: { token: own.servers.keys()[0] } }))
  mkdirSync(join(own.root, 'nested/.git'), { recursive: true })
  mkdirSync(join(own.root, 'plain'))

  const { servers } = serversAtWork({
    linksFile,
    probePorts: [1, running.port!],
    bins: () => ['/nowhere/nuvro'],
  })
  expect(await servers.ensure(join(own.root, 'plain'))).toEqual({ ...running, reused: true, external: true })
  expect(await servers.ensure(join(own.root, 'nested'))).toMatchObject({ reason: 'not_installed' })
  own.servers.stopAll()
  await own.haveGone()
  expect(await servers.ensure(join(own.root, 'plain'))).toMatchObject({ reason: 'not_installed' })
})

test('the saved key is shown only to a process of the same person', async () => {
  const { machine, answer } = fakeMac()
  const [root, key] = [temporaryFolder(), 'k'.repeat(43)]
  const linksFile = join(root, 'links.json')
  writeFileSync(linksFile, JSON.stringify({ [root]: { token: key } }))
  const shown: unknown[] = []
  const stranger = createServer((request, response) => {
    shown.push(request.headers['x-gm-token'])
    response.end()
  }).listen(0, '127.0.0.1')
  onTestFinished(() => void stranger.close())
  await once(stranger, 'listening')
  const { port } = stranger.address() as AddressInfo

  answer('lsof', { stdout: `p1\nf3\nn127.0.0.1:${port + 1}\n` })
  await findRunning(root, linksFile, [port], machine)
  expect(shown).toEqual([])
  answer('lsof', { stdout: `p1\nf3\nn*:${port}\n` })
  await findRunning(root, linksFile, [port], machine)
  expect(shown).toEqual([key])
})

test('a server that is reachable from outside, refuses, or never tells its link is not shown', async () => {
  const open = serversAtWork({}, { FAKE_ORB_HOST: '192.168.1.5' })
  expect(await open.servers.ensure(open.root)).toMatchObject({ reason: 'not_local', installCommand: '' })
  await open.haveGone()

  open.tool.fail({ 'gm phone': 'refuses' })
  expect(await open.servers.ensure(open.root)).toMatchObject({
    line: "The orb couldn't start: nuvro: the task store is locked by another process",
  })
  open.tool.answer({ 'gm --help': { prints: 'nuvro gm status' } })
  expect(await open.servers.ensure(open.root)).toMatchObject({ reason: 'too_old' })

  const slow = serversAtWork({ startTimeoutMs: 1 })
  expect(await slow.servers.ensure(slow.root)).toMatchObject({ reason: 'timeout' })
})

test.each([
  [['2.9.1', '2.10.0'], 1],
  [['2.14.1', '2.12.0'], 0],
  [['unknown', '2.14.1'], 0],
])('of the copies %j number %i serves the orb', async (versions, best) => {
  const { root, cli } = serversAtWork()
  const bins = versions.map(version => {
    mkdirSync(join(root, version, 'bin'), { recursive: true })
    writeFileSync(join(root, version, 'package.json'), JSON.stringify({ name: 'nuvro', version }))
    writeFileSync(join(root, version, 'bin/nuvro'), '#!/bin/sh\necho nuvro gm phone', { mode: 0o755 })
    return join(root, version, 'bin/nuvro')
  })
  expect(await pickCli({ ...cli, bins: () => bins }, root)).toBe(bins[best])
})
