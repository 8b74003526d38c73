import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { writeTree } from '../../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { folderArguments, readForeignFolder } from './foreignFolder'

test('Claude gets the notes of a foreign folder with what they mention, and nothing from outside', async () => {
  const home = temporaryFolder()
  writeTree(home, {
    'CLAUDE.md': 'Above, see @secret.txt',
    'secret.txt': 'SECRET',
    'sundial/AGENTS.md': 'Speak of the sun. @docs/style.md @../secret.txt @key',
    'sundial/docs/style.md': 'Be brief. @../AGENTS.md',
  })
  const folder = join(home, 'sundial')
  symlinkSync('AGENTS.md', join(folder, 'CLAUDE.md'))
  symlinkSync('../secret.txt', join(folder, 'key'))

  const foreign = await readForeignFolder(folder)
  const notes = ['Above', 'Speak of the sun.', 'Be brief.']
  expect(foreign.notes).toMatch(new RegExp(notes.join('[^]*')))
  expect(foreign.notes).not.toContain('SECRET')
  expect(folderArguments(foreign, 'You are Ada.')).toEqual([
    '--append-system-prompt',
    `You are Ada.\n\n${foreign.notes}`,
    ...['--setting-sources', 'user'],
  ])
  // In the home folder, they are the person's own.
  writeTree(home, { '.mcp.json': '{}' })
  vi.stubEnv('HOME', home)
  onTestFinished(() => void vi.unstubAllEnvs())
  expect(folderArguments(await readForeignFolder(folder))).not.toContain('--strict-mcp-config')
  writeTree(folder, { '.mcp.json': '{}' })
  expect(folderArguments(await readForeignFolder(folder))).toContain('--strict-mcp-config')
})
