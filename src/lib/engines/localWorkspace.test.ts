import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { formatLocalEngineError, type LocalEngine } from './localEngineError'
import { localEngineWorkspaceIssueAsync } from './localWorkspace'

test.each<[engine: LocalEngine, files: string[], message: string, issue: RegExp | string]>([
  [
    'codex',
    ['MAP.md'],
    'Fix the failing test',
    /^Wrong workspace\/context: Local Codex .* operating workspace/,
  ],
  ['codex', ['MAP.md', 'package.json'], 'Fix the failing test', ''],
  ['codex', ['MAP.md', 'Site.xcodeproj'], 'Fix the failing test', ''],
  ['codex', ['MAP.md'], 'Summarise the notes here', ''],
  ['claude', ['MAP.md'], 'Fix the failing test', ''],
])('%s in the folder of notes with %s, asked to "%s"', async (engine, files, message, issue) => {
  const folder = join(temporaryFolder(), 'Nuvro')
  mkdirSync(folder)
  for (const file of files) writeFileSync(join(folder, file), '')
  expect(await localEngineWorkspaceIssueAsync(engine, folder, message)).toMatch(issue || /^$/)
})

test('a folder that is not there is told with its way out', async () => {
  const issue = await localEngineWorkspaceIssueAsync('devin', '', 'Hello')
  expect(issue).toBe(
    'Wrong workspace/context: Local Devin cannot start because the working directory does not exist: (empty). Bring the folder back and retry, or add its new place under Projects and go on there.',
  )
  const inFolder = { workspaceIssue: issue }
  expect(formatLocalEngineError('devin', new Error('chdir failed'), inFolder)).toBe(issue)
  expect(formatLocalEngineError('devin', 'spawn devin ENOENT: no such file', inFolder)).toBe(
    'Devin could not finish. Install Devin in Settings, Local AI.',
  )
})
