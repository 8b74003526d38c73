import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../../test/support/temporaryFolder'
import { migrateLegacyRoot } from './legacyRoot'

test('what the old root holds is added once, and nothing newer is replaced', async () => {
  const home = temporaryFolder()
  const before = {
    'night/learning.json': 'old',
    'night/2026-03-06/live.md': 'alone\n',
    'night/2026-03-07/live.md': 'one\nboth\n\ntwo\n',
    'night/2026-03-07/ideas.md': 'ideas',
    'ambient/learning.json': 'new',
    'ambient/2026-03-07/live.md': 'both\n',
  }
  for (const [path, text] of Object.entries(before)) {
    mkdirSync(dirname(join(home, path)), { recursive: true })
    writeFileSync(join(home, path), text)
  }
  for (const _run of [1, 2]) await migrateLegacyRoot(join(home, 'night'), join(home, 'ambient'))
  const after = {
    ...before,
    'ambient/2026-03-06/live.md': 'alone\n',
    'ambient/2026-03-07/live.md': 'both\none\ntwo\n',
    'ambient/2026-03-07/ideas.md': 'ideas',
  }
  for (const [path, text] of Object.entries(after)) expect(readFileSync(join(home, path), 'utf8')).toBe(text)
})
