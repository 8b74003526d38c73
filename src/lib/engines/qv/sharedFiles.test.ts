import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { documentStore } from '../../../../test/support/documentStore'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createCheckpoints } from './checkpoints'
import { evaluateDesktopDenyRule, matchesPermissionRule } from './permissionRules'
import { listCliSessions, loadCliSession } from './sessions'
import { buildUnifiedDiff } from './unifiedDiff'

function write(file: string, content: string | object): void {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, typeof content === 'string' ? content : JSON.stringify(content))
}

/** A turn that has changed a.md twice and made b.md. */
async function changedProject(sessionId: string) {
  const [state, root] = [temporaryFolder(), temporaryFolder()]
  const checkpoints = createCheckpoints(state, documentStore())
  const turn = checkpoints.createTurnCheckpoint({ sessionId, turnId: sessionId })
  write(join(root, 'a.md'), 'before')
  for (const [name, after] of [
    ['a.md', 'half'],
    ['b.md', 'after'],
    ['a.md', 'after'],
  ] as const) {
    const before = existsSync(join(root, name)) ? readFileSync(join(root, name)) : undefined
    await checkpoints.recordCheckpointSnapshot(turn, root, name, { before, after })
    write(join(root, name), after)
  }
  return {
    state,
    root,
    turn,
    undo: (checkpointId?: string) => checkpoints.restoreCliCheckpoint(sessionId, { checkpointId }),
  }
}

test('an undo brings the files back, once, and stays inside its folders', async () => {
  const { state, root, turn, undo } = await changedProject('..')
  expect(turn.dir).toBe(join(state, 'checkpoints/default/default'))
  expect(statSync(turn.manifestPath).mode & 0o777).toBe(0o600)
  const outside = join(temporaryFolder(), 'outside.txt')
  write(outside, 'mine')
  const manifest = JSON.parse(readFileSync(turn.manifestPath, 'utf8'))
  write(turn.manifestPath, { ...manifest, files: [...manifest.files, { relPath: outside, existed: false }] })

  expect(await undo('zz')).toEqual({ ok: false, error: 'Checkpoint not found: zz' })
  expect(await Promise.all([undo('def'), undo()])).toMatchObject([
    {
      restored: [
        { file: 'a.md', action: 'restored' },
        { file: 'b.md', action: 'removed' },
      ],
    },
    { ok: false, error: 'No checkpoint available to undo.' },
  ])
  expect(readdirSync(root)).toEqual(['a.md'])
  expect(readFileSync(join(root, 'a.md'), 'utf8')).toBe('before')
  expect(existsSync(outside)).toBe(true)
})

test('an undo follows no link out of the project', async () => {
  const { root, undo } = await changedProject('t1')
  const outside = join(temporaryFolder(), 'a.md')
  write(outside, 'mine')
  rmSync(join(root, 'a.md'))
  symlinkSync(outside, join(root, 'a.md'))
  expect(await undo()).toEqual({ ok: false, error: expect.stringContaining('a link leads out') })
  expect(readFileSync(outside, 'utf8')).toBe('mine')
})

test('an undo that lacks a copy fails, and keeps the checkpoint', async () => {
  const { turn, undo } = await changedProject('t1')
  rmSync(join(turn.dir, turn.files.get('a.md')!.snapshotName!))
  expect(await undo()).toEqual({ ok: false, error: expect.stringContaining('a.md') })
  expect(existsSync(turn.manifestPath)).toBe(true)
})

test.each([
  ['a\nb\nc\nd\ne', 'a\nB\nc\nD\ne', '@@ -1,5 +1,5 @@| a|-b|-c|-d|+B|+c|+D| e'],
  ['', 'x\n', '@@ -1,0 +1,2 @@|+x|+'],
  ['1\n2\n3\n4\n4', '1\n2\n3\n4', '@@ -2,4 +2,3 @@| 2| 3| 4|-4'],
  ['a\r\nb', 'a\nb', undefined],
])('the diff from %j to %j', (before, after, hunk) => {
  expect(buildUnifiedDiff('x', before, after)?.patch.replaceAll('\n', '|')).toBe(
    hunk && `--- a/x|+++ b/x|${hunk}`,
  )
})

test('a long diff is cut, and counted whole', () => {
  const diff = buildUnifiedDiff('x', 'a\n'.repeat(100).trim(), 'b\n'.repeat(100).trim())
  expect(diff).toMatchObject({
    added: 100,
    removed: 100,
    patch: expect.stringMatching(/\n\.\.\. \(63 more diff lines\)$/),
  })
})

test('a session is found by its exact id first, and read from its last digest on', async () => {
  const state = temporaryFolder()
  write(join(state, 'sessions/index.json'), {
    sessions: [{ id: 'abc1' }, null, { id: 'ab', cwd: '/elsewhere' }],
  })
  const turn = { type: 'turn', user: 'Q', assistant: 'A', credits: 2 }
  const lines = [turn, { type: 'compact', digest: 'So far', mode: 'max' }, turn].map(line =>
    JSON.stringify(line),
  )
  write(join(state, 'sessions/ab.jsonl'), `${lines.join('\r\n')}\n{"torn`)
  const history = [{ content: 'So far' }, { role: 'user' }, { content: 'A' }]
  expect(await loadCliSession(state, 'ab')).toMatchObject({ mode: 'max', turns: 1, credits: 4, history })
  expect(await loadCliSession(state, 'abc')).toBeNull()
  expect(await listCliSessions(state, { cwd: '/elsewhere' })).toMatchObject([{ id: 'ab' }])
})

test.each([
  ['Bash(git push:*)', 'bash', 'git push --force', true],
  ['Bash(git push:*)', 'bash', 'git pushx', false],
  ['Edit(src/**)', 'multi_edit', 'SRC/a/b.md', true],
  ['Edit(src/*)', 'edit', 'src/a/b.md', false],
  ['Edit(*.md)', 'edit', 'amd', false],
  ['Write(docs)', 'write', 'docsx', true],
  ['Write(docs)', 'append', 'docs', false],
  ['edit', 'multi_edit', 'a', false],
  ['Bash', 'bash', 'ls', true],
])('the rule %s on %s of %s', (rule, operation, target, matches) => {
  expect(matchesPermissionRule(rule, operation, target)).toBe(matches)
})

test('neither an allow rule nor a broken file lifts a deny rule', async () => {
  const [homeDir, project] = [temporaryFolder(), temporaryFolder()]
  write(join(homeDir, '.nuvro/settings.json'), { permissions: { deny: [7, ' Bash(rm:*) '] } })
  write(join(project, '.claude/settings.json'), { permissions: { allow: ['*'] } })
  write(join(project, '.nuvro/settings.json'), '{')
  expect(await evaluateDesktopDenyRule('bash', 'rm a', project, { homeDir })).toBe(
    'Denied by permission rule: Bash(rm:*)',
  )
  expect(await evaluateDesktopDenyRule('bash', 'ls', project, { homeDir })).toBeNull()
})
