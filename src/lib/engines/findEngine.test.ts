import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createEngineSearch } from './findEngine'

const installed = ['.local/bin/claude', '.local/bin/codex']
const bundled = 'app/resources/bin/claude/claude'

test.each<[what: string, files: string[], env: Record<string, string>, claude: string]>([
  ["the person's own installation", [], {}, '.local/bin/claude'],
  ['a copy inside the application as well', [bundled], {}, bundled],
  ['the same for internal people', [bundled], { TARQUEN_MODE: 'Internal' }, '.local/bin/claude'],
  [
    'a setting that names a program',
    ['own'],
    { TARQUEN_CLAUDE_BIN: '~/own', TARQUEN_CODEX_BIN: '~/own' },
    'own',
  ],
  ['a setting that names none', [], { TARQUEN_CLAUDE_BIN: '~/gone' }, '.local/bin/claude'],
])('which program runs with %s', async (_, files, env, claude) => {
  const home = temporaryFolder()
  for (const file of [...installed, ...files]) {
    mkdirSync(dirname(join(home, file)), { recursive: true })
    writeFileSync(join(home, file), '')
  }
  const search = createEngineSearch({
    home,
    env: Object.fromEntries(Object.entries(env).map(([name, value]) => [name, value.replace('~', home)])),
    appFolder: join(home, 'app'),
    findExecutableOnPathAsync: async () => '',
  })
  const found = [await search.findClaudeBinaryAsync(), await search.findCodexBinaryAsync()]
  expect(found.map(path => path.replace(`${home}/`, ''))).toEqual([
    claude,
    env.TARQUEN_CODEX_BIN ? 'own' : '.local/bin/codex',
  ])
})

test.each([
  [[], 'codex'],
  [['claude'], 'claude'],
  [['claude', 'codex'], 'codex'],
])('with %j installed, a teammate usually runs on %s', async (names, engine) => {
  const search = createEngineSearch({
    home: temporaryFolder(),
    env: {},
    appFolder: temporaryFolder(),
    findExecutableOnPathAsync: async name => (names.includes(name) ? `/bin/${name}` : ''),
  })
  expect(await search.usualEngine()).toBe(engine)
})
