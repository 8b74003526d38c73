import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../../../../test/support/temporaryFolder'
import { createFileQueue } from '../../../base/files/fileQueue'
import { createAdapterVersions } from './adapterVersions'
import { claudeChatLane } from './claudeChatLane'
import { confirmedClaudeModel } from './claudeSession'

test('the registry is asked once a day, and only a newer plain version that never failed is run', async () => {
  let hours = 100
  const fetchLatest = vi.fn()
  const versions = createAdapterVersions({
    ...createFileQueue(),
    home: temporaryFolder(),
    fetchLatest,
    now: () => hours * 3_600_000,
  })
  async function runsAfter(later: number, version: string) {
    hours += later
    fetchLatest.mockResolvedValue({ version })
    await Promise.all([versions.refreshLatestAdapterVersion(), versions.refreshLatestAdapterVersion()])
    return (
      await versions.resolveClaudeAdapterArgs(['@agentclientprotocol/claude-agent-acp@0.89.1'])
    ).args[0]!.split('@')[2]
  }
  expect(await runsAfter(0, '0.9.0')).toBe('0.89.1')
  expect(await runsAfter(23, '0.100.0')).toBe('0.89.1')
  expect(await runsAfter(1, '0.100.0')).toBe('0.100.0')
  expect(await runsAfter(24, '1.0.0-beta.1')).toBe('0.100.0')
  await versions.markAdapterVersionBad('0.100.0')
  expect(await runsAfter(24, '0.100.0')).toBe('0.89.1')
  expect(fetchLatest).toHaveBeenCalledTimes(4)
})

test.each([
  ['How’s your  progress?', 'local-status'],
  ['Status.', 'local-status'],
  ['status\n', 'work'],
  ['what is the status of the build', 'work'],
])('%j is %s', (message, lane) => expect(claudeChatLane(message)).toBe(lane))

test.each([
  ['opus[1m]', 'Opus 5.5 (1M context)', 'claude-opus-5-5[1m]'],
  ['opus[1m]', 'Opus 5.5 (200M context)', 'opus[1m]'],
  ['haiku', 'Claude Haiku 5', 'claude-haiku-5'],
  ['haiku', 'Sonnet 5.5', 'haiku'],
  ['Claude-Opus-5-5-1m', 'Opus', 'claude-opus-5-5[1m]'],
])('the model %s named %s is %s', (value, name, confirmed) => {
  const configOptions = [{ id: 'model', currentValue: value, options: [{ options: [{ value, name }] }] }]
  expect(confirmedClaudeModel({ configOptions })).toBe(confirmed)
})
