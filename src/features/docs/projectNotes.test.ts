import { mkdirSync, readdirSync, readFileSync, renameSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeBridge } from '../../../test/support/fakeIpc'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createFileQueue } from '../../lib/base/files/fileQueue'
import { projectNotesFeature } from './projectNotes'

function project() {
  const projectPath = temporaryFolder()
  const { bridge, tarquen } = fakeBridge()
  projectNotesFeature({
    bridge,
    safeProjectPathAsync: async path => (path === projectPath ? path : null),
    isPathReadableAsync: async path => path === projectPath,
    queueFileOperation: createFileQueue().queueFileOperation,
    now: () => new Date(2026, 2, 4, 9, 5),
  })
  mkdirSync(join(projectPath, 'nuvro/team/ada'), { recursive: true })
  const write = (file: string, text: string) => writeFileSync(join(projectPath, 'nuvro', file), text)
  const turn = {
    projectPath,
    type: 'team',
    slug: 'ada',
    threadId: 't1',
    threadTitle: '',
    userText: 'Water\n it',
    assistantText: '',
  } as const
  return { projectPath, tarquen, write, turn }
}

test('a long reply that was stopped is logged, and read back, as unfinished', async () => {
  const { projectPath, tarquen, turn } = project()
  const { path } = await tarquen.appendProjectNuvroLog({ ...turn, teamMember: 'ada', assistantText: 'Done.' })
  expect(readFileSync(path!, 'utf8')).toBe(
    '## 09:05 · t1\n- team: ada\n- ask: Water it\n- result: Done.\n- status: done\n- thread: t1\n',
  )
  await tarquen.appendProjectNuvroLog({ ...turn, assistantText: `${'word '.repeat(99)}[stopped by user]` })
  expect(await tarquen.listProjectNuvroLogs(projectPath, 'team', 'ada')).toMatchObject([
    { date: '2026-03-04', status: 'needs_followup', preview: 'Asked: Water it. Needs follow-up.' },
  ])
})

test('an entry that leads elsewhere, or can’t be written, is refused', async () => {
  const { tarquen, write, turn } = project()
  for (const wrong of [{ slug: 'a/b' }, { slug: '..' }, { projectPath: '/' }])
    expect(await tarquen.appendProjectNuvroLog({ ...turn, ...wrong })).toEqual({
      ok: false,
      error: 'invalid subject',
    })
  write('team/ada/logs', 'a file')
  expect(await tarquen.appendProjectNuvroLog(turn)).toMatchObject({ ok: false })
})

test('a chat that is still open with an archived member makes them no new folder', async () => {
  const { projectPath, tarquen, turn } = project()
  const archive = join(projectPath, 'nuvro/team/_archived/ada-1-abcdef')
  mkdirSync(join(archive, '..'))
  renameSync(join(projectPath, 'nuvro/team/ada'), archive)
  writeFileSync(join(archive, '.member-archive.json'), '{"slug":"ada"}')
  expect(await tarquen.appendProjectNuvroLog(turn)).toMatchObject({ ok: false })
  expect(readdirSync(join(projectPath, 'nuvro/team'))).toEqual(['_archived'])
})

test('documents are read as far as they are there, and cut', async () => {
  const { projectPath, tarquen, write } = project()
  expect(await tarquen.readCwdNuvro(projectPath)).toEqual({ content: null })
  write('TODO.md', 'x'.repeat(2001))
  write('team/ada/now.md', 'Pruning')
  write('.config', '{"agent_id":7,"agent_name":"Ada"}')
  expect((await tarquen.readCwdNuvro(projectPath)).content).toBe(
    `--- nuvro/TODO.md (active work) ---\n\n${'x'.repeat(2000)}\n…[truncated]`,
  )
  expect(await tarquen.readProjectNuvroDoc(projectPath, 'team', 'ada')).toEqual({
    content: '--- now.md ---\n\nPruning',
  })
  expect(await tarquen.readProjectNuvroConfig(projectPath)).toEqual({ agent_id: '', agent_name: 'Ada' })
})

test("a log that is a link out of the project isn't written, and the person is told why", async () => {
  const { projectPath, tarquen, turn } = project()
  const outside = temporaryFolder()
  symlinkSync(outside, join(projectPath, 'nuvro/team/ada/logs'))
  expect(await tarquen.appendProjectNuvroLog(turn)).toMatchObject({
    ok: false,
    error: expect.stringContaining('a link that leads out of the project'),
  })
  expect(readdirSync(outside)).toEqual([])
})
