import { existsSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { describe, expect, test } from 'vitest'
import { desktopToolsAtWork } from '../../../../../test/support/desktopToolsAtWork'

const garden = {
  '.gitignore': 'logs/\n',
  '.env': 'Valve=hidden',
  'README.md': 'The valve.\n',
  'data.json': '{}',
  'src/beds/bed.ts': 'const a = 1\r\nopenValve()\r\n',
  'src/huge.ts': `valve${' '.repeat(1024 * 1024)}`,
  'logs/today.log': 'valve',
  'node_modules/pump/index.js': 'valve',
  'vendor[1]/.git/HEAD': '',
  'vendor[1]/other.ts': 'valve',
}

describe.each([
  ['with ripgrep', {}, []],
  // Only ripgrep reads ignore files.
  ['without it', { env: { NUVRO_RG_BIN: '/usr/bin/git' } }, ['logs/today.log']],
])('%s', (_, needs, ignoredByGit) => {
  test("a listing and a search show the project's own files, source first", async () => {
    const { fileOp } = await desktopToolsAtWork(garden, needs)
    const found = async (args: object) =>
      ((await fileOp({ type: 'search', query: 'VALVE', ...args })).matches as { path: string }[]).map(
        ({ path }) => path,
      )

    expect(await fileOp({ type: 'LIST', path: 'missing' })).toMatchObject({
      path: '.',
      files: ['src/huge.ts', 'src/beds/bed.ts', 'data.json', ...ignoredByGit, 'README.md'],
      top_level_files: ['data.json', 'README.md'],
      truncated: false,
    })
    expect(await fileOp({ type: 'list', path: 'src', max_depth: '1 level', max_results: 1 })).toMatchObject({
      files: ['src/huge.ts'],
      dirs: [],
      hint: 'narrow the pattern or set path',
    })
    expect(await fileOp({ type: 'list', path: 'vendor[1]' })).toMatchObject({ files: [] })

    expect(await found({})).toEqual(['src/beds/bed.ts', ...ignoredByGit, 'README.md'])
    expect(await found({ include_hidden: true })).toContain('.env')
    expect(await found({ include_ignored: true })).toEqual(
      expect.arrayContaining(['vendor[1]/other.ts', 'node_modules/pump/index.js', 'logs/today.log']),
    )
    expect(await found({ path: 'README.md' })).toEqual(['README.md'])
    expect(await fileOp({ type: 'search', pattern: 'valve(', path: 'src', max_results: 1 })).toMatchObject({
      matches: [{ path: 'src/beds/bed.ts', line: 2, text: 'openValve()' }],
      truncated: true,
    })
  })
})

test('inspect shows only what a listing would; read shows anything, up to a length', async () => {
  const pictures = { 'a.PNG': Buffer.from([1, 2, 3]), 'b.jpg': Buffer.alloc(6e6) }
  const { fileOp } = await desktopToolsAtWork({ ...garden, ...pictures, 'long.txt': '€'.repeat(20_000) })
  expect(await fileOp({ type: 'inspect', paths: 'long.txt, .env,src,logs/today.log' })).toMatchObject({
    listing: expect.arrayContaining(['src/', 'src/beds/']),
    files: [
      { path: 'long.txt', content: '€'.repeat(12_000), truncated: true },
      { error: 'Path excluded from workspace listing: .env' },
      { error: 'Not a file: src' },
      { error: 'Path excluded from workspace listing: logs/today.log' },
    ],
    truncated: true,
  })
  const read = (path: string) => fileOp({ type: 'read', path })
  expect(await read('.env')).toEqual({ status: 'ok', path: '.env', content: 'Valve=hidden' })
  expect(await read('src')).toMatchObject({ files: ['beds/', 'huge.ts'] })
  expect(await read('a.PNG')).toMatchObject({ image_base64: 'AQID', image_media_type: 'image/png' })
  expect((await read('b.jpg')).content).toMatch(/^\[image image\/jpeg, 6000000 bytes — exceeds/)
})

test('no path leads out of the project, but attachments can be read', async () => {
  const { fileOp, home, read, workDir } = await desktopToolsAtWork({ 'a/b/c.txt': '' })
  const attached = join(home, 'attached.txt')
  writeFileSync(attached, 'from outside')
  symlinkSync(home, join(workDir, 'out-there'))
  symlinkSync(home, join(workDir, 'back\\slash'))
  symlinkSync(join(home, 'new.txt'), join(workDir, 'dangling'))
  symlinkSync('a/b', join(workDir, 'deep'))
  symlinkSync('loop', join(workDir, 'loop'))
  const turn = { extraReadPaths: [attached] }
  const write = (path: string) => fileOp({ type: 'write', path, content: path }, turn)

  const viaLink = [
    'out-there/new.txt',
    'out-there/../x',
    'dangling',
    'deep/../dangling',
    'back\\slash/new.txt',
  ]
  for (const [path, error] of [
    ['../x', 'Path traversal not allowed'],
    [`${workDir}-twin/x`, 'Absolute path outside workspace'],
    [attached, 'Absolute path outside workspace'],
    ['', 'Not a file'],
    ...viaLink.map(path => [path, 'Path traversal via symlink not allowed']),
  ] as const)
    expect(await write(path)).toEqual({ status: 'error', error: `${error}: ${path}` })
  expect((await write('loop')).error).toMatch(/^Too many symbolic links/)
  expect(existsSync(join(home, 'new.txt'))).toBe(false)

  for (const path of ['/workspace/x', 'workspace/workspace/x', join(workDir, 'x')]) {
    await write(path)
    expect(read('x')).toBe(path)
  }
  expect(await fileOp({ type: 'read', path: attached }, turn)).toMatchObject({ content: 'from outside' })
  expect(await fileOp({ type: 'search', path: attached, query: 'outside' }, turn)).toMatchObject({
    matches: [{ line: 1 }],
  })
  expect(await fileOp({ type: 'read', path: attached })).toMatchObject({ status: 'error' })
})

test('overlapping changes of one file all arrive, and the turn can be undone', async () => {
  const { checkpoints, diffs, fileOp, read, workDir } = await desktopToolsAtWork({
    'a.txt': 'one two three one',
  })
  symlinkSync('a.txt', join(workDir, 'alias'))
  const results = await Promise.all([
    fileOp({ type: 'edit', path: 'a.txt', find: 'one', replace: "$&$'" }),
    fileOp({
      type: 'multi_edit',
      path: './a.txt',
      edits: [
        { old_string: 'two', new_string: 'x' },
        { find: 'x', replace: '2' },
      ],
    }),
    fileOp({ type: 'append', path: 'new/b.txt', content: 'new' }),
  ])
  expect(read('a.txt')).toBe("$&$' 2 three one")
  expect(results).toMatchObject([
    { diff: { file: 'a.txt', added: 1 } },
    { edits_applied: 2 },
    { status: 'ok' },
  ])
  expect(await fileOp({ type: 'write', path: 'new/b.txt', content: 'new' })).not.toHaveProperty('diff')
  expect(diffs).toHaveLength(3)

  await checkpoints.restoreCliCheckpoint('t1')
  expect(read('a.txt')).toBe('one two three one')
  expect(existsSync(join(workDir, 'new/b.txt'))).toBe(false)

  await Promise.all([
    fileOp({ type: 'edit', path: 'alias', find: 'two', replace: '2' }),
    fileOp({ type: 'edit', path: 'a.txt', find: 'three', replace: '3' }),
  ])
  expect(read('alias')).toBe('one 2 3 one')
})

test('an undo leaves alone what the person has written since, and a turn that they wrote into', async () => {
  const { checkpoints, fileOp, read, workDir } = await desktopToolsAtWork({
    'plan.md': 'plan\n',
    'a.ts': 'a',
  })
  const write = (file: string, text: string) => writeFileSync(join(workDir, file), text)
  const undo = () => checkpoints.restoreCliCheckpoint('t1')
  await fileOp({ type: 'edit', path: 'plan.md', find: 'plan', replace: 'Plan' })
  await fileOp({ type: 'write', path: 'new.md', content: '# New\n' })
  await fileOp({ type: 'edit', path: 'a.ts', find: 'a', replace: 'b' })
  write('new.md', 'An hour of work.\n')
  write('a.ts', 'b, mine')
  await fileOp({ type: 'append', path: 'a.ts', content: ', theirs' })
  expect(await undo()).toEqual({ ok: false, error: expect.stringMatching(/^Changed since.*: new.md, a.ts$/) })
  expect(['plan.md', 'new.md', 'a.ts'].map(read)).toEqual(['Plan\n', 'An hour of work.\n', 'b, mine, theirs'])

  write('new.md', '# New\n')
  write('a.ts', 'a')
  expect(await undo()).toMatchObject({ ok: true })
  expect([read('plan.md'), existsSync(join(workDir, 'new.md'))]).toEqual(['plan\n', false])
})

test('what the turn does in its shell is undone with the rest', async () => {
  const { checkpoints, fileOp, read } = await desktopToolsAtWork({ 'a.ts': 'a', 'b.ts': 'b' })
  await fileOp({ type: 'write', path: 'a.ts', content: 'A' })
  await fileOp({ type: 'write', path: 'b.ts', content: 'B' })
  await fileOp({ type: 'bash', command: 'echo ";" >> a.ts; rm b.ts' })
  await fileOp({ type: 'append', path: 'a.ts', content: '// Formatted' })
  await fileOp({ type: 'write', path: 'b.ts', content: 'B again' })
  expect(await checkpoints.restoreCliCheckpoint('t1')).toMatchObject({ ok: true })
  expect(['a.ts', 'b.ts'].map(read)).toEqual(['a', 'b'])
})

test('a stopped turn ends its command, and can be undone at once', async () => {
  const { checkpoints, fileOp, read } = await desktopToolsAtWork({ 'a.ts': 'a' })
  const stopper = new AbortController()
  await fileOp({ type: 'write', path: 'a.ts', content: 'A' })
  const command = fileOp({ type: 'bash', command: 'echo B > a.ts; sleep 20' }, { stopped: stopper.signal })
  await expect.poll(() => read('a.ts')).toBe('B\n')
  stopper.abort()
  expect(await command).toMatchObject({ outcome: 'error', exit_code: null })
  expect(await checkpoints.restoreCliCheckpoint('t1')).toMatchObject({ ok: true })
  expect(read('a.ts')).toBe('a')
})

test('a document in another encoding can be replaced, and brought back as it was', async () => {
  const latin = Buffer.from('café', 'latin1')
  const { checkpoints, fileOp, read, workDir } = await desktopToolsAtWork({ 'menu.md': latin })
  await fileOp({ type: 'write', path: 'menu.md', content: 'Tea' })
  expect(read('menu.md')).toBe('Tea')
  await checkpoints.restoreCliCheckpoint('t1')
  expect(readFileSync(join(workDir, 'menu.md'))).toEqual(latin)
})

test('what the person saves in a document while it is edited stays', async () => {
  const { fileOp, read, store, workDir } = await desktopToolsAtWork({ 'plan.md': 'Plan: \n' })
  const rounds = Array.from({ length: 12 }, (_, round) => `person ${round}\n`)
  for (const [round, line] of rounds.entries()) {
    const text = read('plan.md')
    const edit = fileOp({ type: 'edit', path: 'plan.md', find: 'Plan: ', replace: 'Plan: x' })
    await setTimeout(round % 20)
    const path = join(workDir, 'plan.md')
    const conflict = await store.saveMarkdown(path, text + line, text)
    if (conflict) await store.saveMarkdown(path, conflict.diskContent + line, conflict.diskContent)
    expect(await edit).toMatchObject({ status: 'ok' })
  }
  expect(read('plan.md')).toBe(`Plan: ${'x'.repeat(rounds.length)}\n${rounds.join('')}`)
})

test.each([
  [{ type: 'edit', find: 'nothing' }, {}, 'find text not found'],
  [
    { type: 'multi_edit', edits: [{ find: 'caf' }, { find: 'caf' }] },
    {},
    'multi_edit[1] find text not found',
  ],
  [{ type: 'edit', path: 'latin.txt', find: 'caf' }, {}, 'Not valid UTF-8'],
  [{ type: 'write' }, { planMode: true }, 'Plan mode is read-only (blocked write).'],
  [{ type: 'multi_edit', path: 'x/../keys/a' }, {}, 'Denied by permission rule: Edit(keys/**)'],
  [
    { type: '' },
    {},
    'unsupported op: (missing). Supported types: list, search, inspect, read, write, append, edit, multi_edit, bash',
  ],
])('a refused change leaves the files alone: %j', async (args, turn, error) => {
  const latin = Buffer.from('café', 'latin1')
  const { fileOp, read, workDir } = await desktopToolsAtWork({
    'a.txt': 'café',
    'latin.txt': latin,
    '.nuvro/settings.json': JSON.stringify({ permissions: { deny: ['Edit(keys/**)'] } }),
  })
  expect((await fileOp({ path: 'a.txt', ...args }, turn)).error).toContain(error)
  expect([read('a.txt'), readFileSync(join(workDir, 'latin.txt'))]).toEqual(['café', latin])
})

test('the index for opening by name is filtered, and never reads a home folder', async () => {
  const { home, tools, workDir } = await desktopToolsAtWork({
    ...garden,
    '.a/x.md': '',
    '.b/x.MD': '',
    'tmp/x.md': '',
  })
  const options = {
    all: false,
    exts: new Set(['.md']),
    skipDirs: new Set(['tmp']),
    keepHiddenDirs: new Set(['.b']),
  }
  expect(await tools.listWorkspaceFiles(workDir, options)).toMatchObject({
    files: [{ rel: 'README.md' }, { rel: '.b/x.MD', name: 'x.MD' }],
  })
  writeFileSync(join(home, 'own.md'), '')
  expect(await tools.listWorkspaceFiles(home)).toBeNull()
})
