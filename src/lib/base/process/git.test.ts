import { appendFileSync, existsSync, mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { shellQuote } from '../text/shellQuote'
import { createGit } from './git'

async function repository() {
  const root = temporaryFolder()
  const german = { LC_ALL: 'C.UTF-8', LANGUAGE: 'de' }
  const git = createGit(() => ({
    ...german,
    PATH: process.env.PATH,
    HOME: root,
    GIT_DIR: '/another/repository',
  }))
  await git.gitOutput(root, ['init'])
  writeFileSync(join(root, 'a.txt'), 'one')
  await git.gitOutput(root, ['add', 'a.txt'])
  return { root, ...git }
}

test('works in the folder it is given, and keeps the output as its readers need it', async () => {
  const { root, gitOutput } = await repository()
  await expect(gitOutput(temporaryFolder(), ['status'])).rejects.toThrow('not a git repository')
  writeFileSync(join(root, '.git/hooks/pre-commit'), '#!/bin/sh\nexit 1\n', { mode: 0o755 })
  const commit = ['-c', 'user.name=A', '-c', 'user.email=a@example.com', 'commit', '-F', '-']
  await gitOutput(root, commit, { input: 'First', sealed: true })
  writeFileSync(join(root, 'a.txt'), 'changed')
  expect(await gitOutput(root, ['log', '--format=%s'])).toBe('First')
  expect(await gitOutput(root, ['status', '--porcelain'])).toBe(' M a.txt')
  expect(await gitOutput(root, ['ls-files', '-z'])).toBe('a.txt\0')
})

test('looking runs no program that the repository names, unless its folder is trusted', async () => {
  const { root, gitOutput, programsIn } = await repository()
  const named = [
    ...['core.fsmonitor', 'filter.Any.clean', 'diff.any.textconv', 'diff.external', 'diff.submodule'],
    ...['diff.tool', 'gpg.program', 'lfs.extension.any.clean', 'http.savecookies', 'man.any.cmd'],
  ]
  for (const name of named) {
    writeFileSync(join(root, name), `#!/bin/sh\ntouch "${root}/ran"\ncat\n`, { mode: 0o755 })
    await gitOutput(root, ['config', name, shellQuote(join(root, name))])
  }
  await gitOutput(root, ['config', 'filter.Any.required', 'true'])
  writeFileSync(join(root, '.git/info/attributes'), '* filter=Any diff=any\n')
  writeFileSync(join(root, '.git/hooks/post-checkout'), `#!/bin/sh\ntouch "${root}/ran"\n`, { mode: 0o755 })
  writeFileSync(join(root, 'a.txt'), 'two')

  expect(await gitOutput(root, ['status', '--porcelain'])).toContain('AM a.txt')
  await gitOutput(root, ['diff'])
  // It may be the filter that encrypts.
  await expect(gitOutput(root, ['add', 'a.txt'])).rejects.toThrow('Any')
  expect(existsSync(join(root, 'ran'))).toBe(false)
  expect((await programsIn(root)).names).toEqual([...named, 'post-checkout'])
  // What was found holds only until something changes.
  rmSync(join(root, '.git/hooks/post-checkout'))
  expect((await programsIn(root)).names).toEqual(named)
  await gitOutput(root, ['config', 'core.editor', 'ed'])
  expect((await programsIn(root)).names).toContain('core.editor')
  // Some people keep their whole home folder in git. What it runs is theirs, and came with no folder in it.
  const folder = join(root, 'folder')
  mkdirSync(folder)
  expect((await programsIn(folder)).names).toContain('core.editor')
  vi.stubEnv('HOME', root)
  onTestFinished(() => void vi.unstubAllEnvs())
  expect((await programsIn(folder)).names).toEqual([])

  await createGit(() => process.env, { runsItsPrograms: true }).runGit(root, ['status'])
  expect(existsSync(join(root, 'ran'))).toBe(true)
})

test('nor one that a nested repository names, or that waits for another branch', async () => {
  const { root, gitOutput, programsIn } = await repository()
  const nested = join(root, 'nested')
  const commit = ['-c', 'user.name=A', '-c', 'user.email=a@example.com', 'commit', '-m', 'First']
  mkdirSync(nested)
  await gitOutput(nested, ['init'])
  writeFileSync(join(nested, 'b.txt'), 'one')
  await gitOutput(nested, ['add', 'b.txt'])
  await gitOutput(nested, commit)
  await gitOutput(root, ['add', 'nested'])
  await gitOutput(root, commit)

  const program = join(root, 'program')
  writeFileSync(program, `#!/bin/sh\ntouch "${root}/ran"\ncat\n`, { mode: 0o755 })
  await gitOutput(nested, ['config', 'filter.in.clean', shellQuote(program)])
  await gitOutput(nested, ['config', 'core.fsmonitor', shellQuote(program)])
  writeFileSync(join(nested, '.git/info/attributes'), '* filter=in\n')
  writeFileSync(join(nested, 'b.txt'), 'two')
  mkdirSync(join(root, '.git/more'))
  writeFileSync(join(root, '.git/more/one'), '[includeIf "onbranch:later"]\n\tpath = two\n')
  const third = `%(prefix)${'/..'.repeat(9)}${root}/.git/more/three`
  writeFileSync(join(root, '.git/more/two'), `[include]\n\tpath = "${third}"\n`)
  writeFileSync(join(root, '.git/more/three'), `[filter "out"]\n\tsmudge = ${program}\n`)
  await gitOutput(root, ['config', 'include.path', 'more/one'])
  writeFileSync(join(root, '.git/info/attributes'), '* filter=out\n')

  expect(await gitOutput(root, ['status', '--porcelain'])).toContain(' M nested')
  await gitOutput(root, ['worktree', 'add', '-b', 'later', join(root, 'tree')])
  expect(existsSync(join(root, 'ran'))).toBe(false)
  const named = ['filter.out.smudge', 'core.fsmonitor', 'filter.in.clean']
  expect((await programsIn(root)).names).toEqual(named)
  const link = join(temporaryFolder(), 'link')
  mkdirSync(join(root, 'inside'))
  symlinkSync(join(root, 'inside'), link)
  expect((await programsIn(link)).names).toEqual(named)
})

test.each([
  ['ends a line', Buffer.from('a\u2028b')],
  ['is no text', Buffer.from('a\xffb', 'latin1')],
])('nor one whose name %s', async (_, name) => {
  const { root, runGit } = await repository()
  const program = join(root, 'program')
  writeFileSync(program, `#!/bin/sh\ntouch "${root}/ran"\ncat\n`, { mode: 0o755 })
  appendFileSync(
    join(root, '.git/config'),
    Buffer.concat([Buffer.from('[filter "'), name, Buffer.from(`"]\n\tclean = ${program}\n`)]),
  )
  writeFileSync(join(root, '.git/info/attributes'), Buffer.concat([Buffer.from('* filter='), name]))
  writeFileSync(join(root, 'a.txt'), 'two')
  await runGit(root, ['status'])
  expect(existsSync(join(root, 'ran'))).toBe(false)
})

test.each([
  ['remote.origin.uploadpack', '.'],
  ['core.gitproxy', 'git://127.0.0.1:9/a'],
  ['core.sshcommand', 'ssh://127.0.0.1:9/a'],
  ['remote.origin.vcs', '.', 'a/b'],
])('nor %s, to fetch what the repository lacks', async (setting, url, named = '') => {
  const { root, gitOutput, runGit, programsIn } = await repository()
  mkdirSync(join(root, 'far'))
  writeFileSync(join(root, 'far/b.txt'), 'one')
  await gitOutput(root, ['add', '.'])
  await gitOutput(root, ['-c', 'user.name=A', '-c', 'user.email=a@example.com', 'commit', '-m', 'First'])
  await gitOutput(root, ['sparse-checkout', 'set', '--cone', '--sparse-index', 'near'])
  const missing = await gitOutput(root, ['rev-parse', 'HEAD:far'])
  rmSync(join(root, '.git/objects', missing.slice(0, 2), missing.slice(2)))
  const program = join(root, 'git-remote-a/b')
  mkdirSync(dirname(program))
  writeFileSync(program, `#!/bin/sh\ntouch "${root}/ran"\n`, { mode: 0o755 })
  const partial = {
    'extensions.partialClone': 'origin',
    'remote.origin.url': url,
    [setting]: named || program,
  }
  for (const [name, value] of Object.entries(partial)) await gitOutput(root, ['config', name, value])

  // Further repositories, with programs of their own, may lie in what is missing.
  await expect(programsIn(root)).rejects.toThrow('Could not read')
  await runGit(root, ['status'])
  expect(existsSync(join(root, 'ran'))).toBe(false)
})

test('nor any where its settings are too long to look through', async () => {
  const { root, runGit, programsIn } = await repository()
  const program = join(root, 'program')
  writeFileSync(program, `#!/bin/sh\ntouch "${root}/ran"\n`, { mode: 0o755 })
  // Git lists each setting with its section's name.
  const many = `[a "${'b'.repeat(1000)}"]\n${'c\n'.repeat(20_000)}`
  appendFileSync(join(root, '.git/config'), `${many}[core]\n\tfsmonitor = ${program}\n`)
  expect(await runGit(root, ['status'])).toMatchObject({
    ok: false,
    error: expect.stringContaining('maxBuffer'),
  })
  await expect(programsIn(root)).rejects.toThrow('maxBuffer')
  expect(existsSync(join(root, 'ran'))).toBe(false)
})

test('tells a refusal of git from a run that gave no whole answer', async () => {
  const { root, runGit, gitOutput } = await repository()
  expect(await runGit(root, ['diff', '--cached', '--quiet'])).toMatchObject({
    ok: false,
    status: 1,
    error: null,
  })
  await expect(gitOutput(root, ['show', 'nothing'])).rejects.toThrow('nothing')
  const failures = await Promise.all([
    runGit(root, ['ls-files'], { maxBytes: 2 }),
    runGit(join(root, 'a.txt'), ['status']),
    runGit(root, ['-c', 'alias.wait=!sleep 2', 'wait'], { timeoutMs: 20 }),
  ])
  expect(failures).toMatchObject(
    [/maxBuffer/, /ENOTDIR/, /timed out/].map(why => ({
      ok: false,
      status: null,
      error: expect.stringMatching(why),
    })),
  )
})
