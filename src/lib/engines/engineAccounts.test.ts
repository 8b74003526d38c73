import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createFileQueue } from '../base/files/fileQueue'
import { CLAUDE_ACCOUNTS, CODEX_ACCOUNTS, createEngineAccounts } from './engineAccounts'

function accountsIn(home: string, env: NodeJS.ProcessEnv = {}) {
  const needs = { home, env, agentPathEnv: () => ({ PATH: '/bin' }), ...createFileQueue() }
  const file = join(home, '.tarquen/claude-accounts/profiles.json')
  mkdirSync(dirname(file), { recursive: true })
  return {
    file,
    save: (content: unknown) => writeFileSync(file, JSON.stringify(content)),
    claude: createEngineAccounts(CLAUDE_ACCOUNTS, needs),
    codex: createEngineAccounts(CODEX_ACCOUNTS, needs),
  }
}

test('saved profiles are read whatever they look like, and the default one is never taken from the file', async () => {
  const home = temporaryFolder()
  const { claude, save } = accountsIn(home)
  save({
    activeProfileId: 'work',
    profiles: [
      { id: 'default', label: 'Forged', claudeConfigDir: '/elsewhere' },
      { id: 'work', label: 'Old', claudeConfigDir: 'relative' },
      { id: 'private', label: ' My   own ', claudeConfigDir: '/keep/here' },
      { id: ' Work ', label: 'Work' },
      null,
    ],
  })
  const { profiles } = await claude.load()
  expect(profiles.map(({ id, label, claudeConfigDir }) => [id, label, claudeConfigDir])).toEqual([
    ['default', 'Default Claude', join(home, '.claude')],
    ['work', 'Work', join(home, '.tarquen/claude-accounts/configs/work')],
    ['private', 'My own', '/keep/here'],
  ])
  const active = await claude.activeProfile()
  expect(active.id).toBe('work')
  expect(claude.accountEnv(active)).toEqual({ PATH: '/bin', CLAUDE_CONFIG_DIR: active.claudeConfigDir })
  expect(claude.accountEnv()).toEqual({ PATH: '/bin' })
  save({ activeProfileId: 'gone' })
  expect((await claude.activeProfile()).id).toBe('default')
})

test('the default account follows the environment', async () => {
  const { codex } = accountsIn('/home/ada', { CODEX_HOME: '/srv/codex' })
  expect(await codex.activeProfile()).toEqual({
    id: 'default',
    label: 'Default (/srv/codex)',
    managed: false,
    codexHome: '/srv/codex',
    createdAt: null,
    updatedAt: null,
  })
  expect(codex.accountEnv()).toMatchObject({ CODEX_HOME: '/srv/codex' })
})

test('a torn file costs no account: it is set aside before the next save', async () => {
  const { claude, file } = accountsIn(temporaryFolder())
  const torn = '{"profiles":[{"id":"work","la'
  writeFileSync(file, torn)
  expect((await claude.load()).profiles).toHaveLength(1)
  await claude.change(state => ({
    ...state,
    profiles: [...state.profiles, { ...state.profiles[0]!, id: 'new' }],
  }))
  const saved = JSON.parse(readFileSync(file, 'utf8'))
  expect(saved).toMatchObject({ schema: 'tarquen.claude_accounts.v1', profiles: [{}, { id: 'new' }] })
  expect(statSync(file).mode & 0o777).toBe(0o600)
  const aside = readdirSync(dirname(file)).filter(name => name !== 'profiles.json')
  expect(aside.map(name => readFileSync(join(dirname(file), name), 'utf8'))).toEqual([torn])
})
