import { mkdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createSensitivePathTest } from './sensitivePaths'

const isSensitive = createSensitivePathTest({ home: '/home/ann', platform: 'linux' })

test.each([
  '/p/.env.local',
  '/p/config/credentials.json',
  '/p/.git/config',
  '/p/secrets.yaml',
  '/p/.token',
  '/p/Client_Secret-2.json',
  '/p/server.KEY',
  '/p/AGENTS.override.md',
  '/p/nuvro/team/kim/member.md',
  '/p/nuvro/skills/x/readme.txt',
  '/home/ann/.ssh/id_ed25519',
  '/home/ann/.tarquen',
  '/home/ann/.tarquen/projects.json',
  '/home/ann/.tarquen/workspaces',
  '/home/ann/.tarquen/attachments/a.png',
  '/home/ann/.tarquen/workspaces/_scratch/.env',
  '/backup/.tarquen/workspaces/notes.md',
  '/home/ann/.TARQUEN/workspaces/notes.md',
])('%s is out of reach', path => {
  expect(isSensitive(path)).toBe(true)
})

test.each([
  '/p/src/tokens.ts',
  '/p/docs/secrets.md',
  '/p/secretary.txt',
  '/p/environment',
  '/p/nuvro/TODO.md',
  '/p/skills/x.md',
  '/home/ann/.tarquen/workspaces/_scratch/notes.md',
])('%s is an ordinary file', path => {
  expect(isSensitive(path)).toBe(false)
})

test('attachments may be read; the data folder is known by its letters and by where it really is', () => {
  const readable = { allowReadOnlyAttachments: true }
  expect(isSensitive('/home/ann/.tarquen/attachments/a.png', readable)).toBe(false)
  expect(isSensitive('/home/ann/.tarquen/attachments', readable)).toBe(true)

  const onMac = createSensitivePathTest({ home: '/home/ann', platform: 'darwin' })
  expect(onMac('/home/ann/.TARQUEN/workspaces/notes.md')).toBe(false)

  const home = temporaryFolder()
  mkdirSync(join(home, 'elsewhere'))
  symlinkSync(join(home, 'elsewhere'), join(home, '.tarquen'))
  expect(createSensitivePathTest({ home, platform: 'linux' })(join(home, 'elsewhere/projects.json'))).toBe(
    true,
  )
})
