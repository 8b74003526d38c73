import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../../../../test/support/temporaryFolder'
import { resolveAcpEngineCommand } from './engineCommand'
import { classifyRegistryAgent } from './registryAgents'
import { applyAcpRegistryCommandOverrides } from './registrySummary'
import { createRunnableEngines } from './runnableEngines'
import { acpRegistryCacheReport, acpStandardReport } from './standardReport'

const mac = { platform: 'darwin', arch: 'arm64' } as const

test.each([
  [
    ' Claude-ACP ',
    { TARQUEN_ACP_CLAUDE_ACP_CMD: 'x', TARQUEN_ACP_CLAUDE_ACP_ARGS: '["a b"]' },
    { cmd: 'x', args: ['a b'] },
  ],
  [
    'cursor-acp',
    { TARQUEN_ACP_CURSOR_CMD: 'x', TARQUEN_ACP_CURSOR_ARGS: 'a  b', TARQUEN_SMOKE_OFFLINE_ENGINE: 'stub' },
    { cmd: 'x', args: ['a', 'b'] },
  ],
  ['cline', { TARQUEN_SMOKE_OFFLINE_ENGINE: 'stub' }, { cmd: 'stub', args: [] }],
  ['', {}, undefined],
])('the command of %j under %j', (id, env, command) => {
  expect(resolveAcpEngineCommand(id, env)?.command).toEqual(command)
})

test.each([
  [{ npx: { package: '@a/b@1.2.3', args: ['--acp'] } }, { cmd: 'npx', args: ['-y', '@a/b@1.2.3', '--acp'] }],
  [{ uvx: { package: 'b==1.2.3', env: { A: '1' } } }, { cmd: 'uvx', args: ['b==1.2.3'], env: { A: '1' } }],
  [{ npx: { package: '@a/b@^1.2.3' } }, null],
  [{ npx: { package: '@a/b' } }, null],
  [{ binary: { 'darwin-aarch64': { cmd: '.\\bin/b' } } }, { cmd: 'b', args: [] }],
  [{ binary: { 'other-system': { cmd: 'b' } } }, null],
])('an agent distributed as %j', (distribution, command) => {
  expect(classifyRegistryAgent({ id: 'b', distribution }, mac).command).toEqual(command)
})

test('the report tells what is wrong with the entries, and nothing of the built-in rows', () => {
  const { errors, engines } = acpStandardReport(
    [{ id: 'gemini' }, { id: 'b' }, { id: 'b', authors: [] }],
    mac,
  )
  expect(errors).toEqual(['duplicate engine id: registry:b', 'registry:b: missing provider'])
  expect(engines).toHaveLength(11)
})

test('an override finds its agent under either id, and one without a command is dropped', () => {
  const cache = { engines: [{ id: 'gemini-acp', registryId: 'gemini' }, { id: 'registry:gemini' }] }
  const agents = [
    { id: 'gemini', command: { cmd: 'g' } },
    { id: 'other', command: { cmd: 'o' } },
    { id: 'empty' },
  ]
  expect(applyAcpRegistryCommandOverrides(cache, { agents }).summary).toEqual({
    total: 2,
    applied: 2,
    unmatched: ['other'],
    invalid: 0,
  })
})

test('an agent of the registry runs once it is approved, and the built-in ones always do', async () => {
  const folder = temporaryFolder()
  const env = {
    TARQUEN_ACP_REGISTRY_CACHE: join(folder, 'summary'),
    TARQUEN_ACP_REGISTRY_COMMAND_OVERRIDES: join(folder, 'overrides'),
    TARQUEN_ACP_PRODUCT_EXPOSURE: join(folder, 'exposure'),
  }
  const write = (name: string, content: unknown) => writeFileSync(join(folder, name), JSON.stringify(content))
  const logTelemetry = vi.fn()
  const search = { findAntigravityBinaryAsync: async () => '/found/agy' }
  const runnable = createRunnableEngines({ env, appFolder: folder, logTelemetry, search })
  const programOf = async (id: string) => (await runnable.resolveAcpRuntimeEngineCommand(id))?.command?.cmd

  expect(await programOf('antigravity')).toBe('/found/agy')
  expect(logTelemetry).toHaveBeenCalledWith('acp_registry_cache_load_failed', expect.anything())

  write(
    'summary',
    acpRegistryCacheReport(
      acpStandardReport([{ id: 'b' }, { id: 'c', distribution: { npx: { package: 'c@1.0.0' } } }], mac),
    ),
  )
  write('overrides', [{ id: 'b', command: { cmd: 'my-b' } }])
  const agent = {
    id: 'registry:b',
    approvedForDesktop: true,
    liveProofStatus: 'live_proved',
    productExposure: 'approved_for_desktop_manifest',
  }
  const exposure = {
    ok: true,
    approvedLiveProved: true,
    noAgentStarted: true,
    approvedRegistryAgents: [agent],
  }
  write('exposure', { ...exposure, sourceFreshness: { ok: false } })
  expect(await programOf('registry:b')).toBeUndefined()
  write('exposure', { ...exposure, sourceFreshness: { ok: true } })
  expect(await Promise.all(['acp-registry:b', 'registry:c', 'claude-acp'].map(programOf))).toEqual([
    'my-b',
    undefined,
    'npx',
  ])
})
