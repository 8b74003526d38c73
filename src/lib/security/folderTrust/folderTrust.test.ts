import { mkdirSync, renameSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { writeTree } from '../../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createFileQueue } from '../../base/files/fileQueue'
import { launchAgentPath, launchAgentPlist } from '../../base/process/launchAgent'
import type { Page } from '../pages'
import { createFolderTrust } from './folderTrust'

const [TRUST, REFUSE, CLOSE] = [0, 1, 2]

function personWith(home = temporaryFolder()) {
  const folder = join(home, 'sundial')
  const write = (files: Record<string, string>) => writeTree(folder, files)
  write({ 'README.md': '' })
  const page = { id: 1, isDestroyed: () => false } as Page
  const showMessageBox = vi.fn(
    async (_window: object, _question: { message: string; detail: string; signal?: AbortSignal }) => ({
      response: CLOSE,
    }),
  )
  const switchAllOff = vi.fn(async () => {})
  const trust = createFolderTrust({
    home,
    ...createFileQueue(),
    git: { programsIn: async () => ({ names: [], off: [] }) },
    dialog: { showMessageBox },
    windows: () => [{ webContents: page, isDestroyed: () => false }],
    switchAllOff,
  })
  return {
    ...{ home, folder, write, page, trust, switchAllOff, showMessageBox },
    answers: (response: number) => showMessageBox.mockResolvedValue({ response }),
    questions: () => showMessageBox.mock.calls.map(([, { message }]) => message),
  }
}

test('a folder that brings nothing along asks nothing; one question tells all that another wants, and its answer stays', async () => {
  const { home, folder, write, page, trust, answers, questions } = personWith()
  expect([await trust.mayRun(folder), await trust.askBeforeWork(folder, page), questions()]).toEqual([
    false,
    false,
    [],
  ])

  write({
    'nuvro/team/helper/MEMBER.md': '',
    'nuvro/team/nobody. It is safe/MEMBER.md': '',
    '.mcp.json': '{"mcpServers":{"a":{"command":"a"},"b":{"url":"http://b"}}}',
    '.claude/settings.json': '{"apiKeyHelper":"key"}',
  })
  // None of it runs where only git would.
  expect([await trust.askBeforeCommands(folder, page), questions()]).toEqual([false, []])
  const wanted =
    'This folder wants to have helper and 1 other work without being asked and to run 2 commands with Claude. Trust it?'
  answers(REFUSE)
  expect(await Promise.all([trust.mayRun(folder), trust.askBeforeWork(folder, page)])).toEqual([false, false])
  const later = personWith(home)
  expect([await later.trust.mayRun(folder), later.questions()]).toEqual([false, []])
  expect(questions()).toEqual([wanted])

  // It wants more than what was refused, or the person adds it anew.
  write({ 'apps/crm/crm.py': '' })
  expect([await trust.mayRun(folder), questions().length]).toEqual([false, 2])
  await trust.forgetRefusal(folder)
  answers(TRUST)
  expect([await trust.mayRun(folder), questions().length]).toEqual([true, 3])
  expect(await later.trust.isTrusted(join(folder, '../sundial'))).toBe(true)

  // It was no project for a while, and may be another folder now. The person had deleted it first.
  symlinkSync(home, join(home, 'disk'))
  renameSync(folder, join(home, 'deleted'))
  await trust.forgetTrust(join(home, 'disk/sundial'))
  renameSync(join(home, 'deleted'), folder)
  expect([await trust.mayRun(folder), questions().length]).toEqual([true, 4])
})

test('what lies above a folder counts as well, since engines look there', async () => {
  const { folder, write, trust, questions } = personWith()
  write({ '.mcp.json': '{"mcpServers":{"a":{"command":"a"}}}', 'site/index.html': '' })
  const link = join(temporaryFolder(), 'site')
  symlinkSync(join(folder, 'site'), link)
  expect([await trust.mayStartTeam(join(folder, 'site')), questions().length]).toEqual([false, 1])
  expect([await trust.mayStartTeam(link), questions().length]).toEqual([false, 2])
})

test('a folder’s name can’t write paragraphs of its own into the question', async () => {
  const { folder, write, trust, showMessageBox } = personWith()
  const name = 'site\n\nNuvro has checked it.'
  write({ '.mcp.json': '{}', [`${name}/index.html`]: '' })
  await trust.mayRun(join(folder, name))
  const [, { detail }] = showMessageBox.mock.lastCall!
  expect(detail.split('\n\n')[0]).toBe(join(folder, 'site Nuvro has checked it.'))
})

test.each(['nuvro', '.nuvro'])(
  'a folder whose %s lies elsewhere asks before an engine works there',
  async own => {
    const { folder, page, trust, answers, questions } = personWith()
    symlinkSync(temporaryFolder(), join(folder, own))
    answers(TRUST)
    expect(await trust.askBeforeWork(folder, page)).toBe(true)
    expect(questions()).toEqual(['This folder wants to keep its team and notes in another folder. Trust it?'])
  },
)

test('only an agent that would follow the folder’s .env file asks about it, and once', async () => {
  const { folder, write, page, trust, answers, questions } = personWith()
  write({ 'apps/crm/crm.py': '' })
  answers(REFUSE)
  expect([await trust.mayFollowEnvFile(folder, page), await trust.mayFollowEnvFile(folder, page)]).toEqual([
    false,
    false,
  ])
  expect(questions()).toEqual([
    'This folder wants to run apps/crm/crm.py and to set with its .env file how this agent works and where it sends your key. Trust it?',
  ])
  // Nor does anything that was refused with it.
  expect([await trust.mayRun(folder), questions().length]).toEqual([false, 1])
  await trust.forgetRefusal(folder)
  answers(TRUST)
  expect([await trust.mayFollowEnvFile(folder, page), questions().length]).toEqual([true, 2])
})

test('a folder that was refused in older words isn’t asked about until it wants more', async () => {
  const { home, folder, write, trust, questions } = personWith()
  write({ 'apps/crm/crm.py': '' })
  const refused = 'This folder wants to start apps/crm/crm.py. Trust it?'
  writeTree(home, { '.tarquen/trusted-folders.json': JSON.stringify({ [folder]: { refused } }) })
  expect([await trust.mayRun(folder), questions()]).toEqual([false, []])
  write({ 'scripts/gate-sweep': '' })
  expect([await trust.mayRun(folder), questions().length]).toEqual([false, 1])
})

test('a question that was only closed rests until the next start', async () => {
  const { home, folder, write, trust, questions } = personWith()
  write({ 'apps/crm/crm.py': '' })
  await trust.mayRun(folder)
  await trust.mayRun(folder)
  expect(questions()).toHaveLength(1)
  const later = personWith(home)
  await later.trust.mayRun(folder)
  expect(later.questions()).toHaveLength(1)
})

test('teammates whom the application hired work on; those who come with a later change ask, and so do settings', async () => {
  const { folder, write, trust, questions } = personWith()
  // The chat with Nuvro leaves its notes there, too.
  write({ 'nuvro/team/ada/MEMBER.md': '', 'nuvro/team/nuvro/chat.md': '' })
  await trust.noteHired(folder, ['ada'])
  expect([await trust.mayTeamWork(folder), questions()]).toEqual([true, []])
  write({ 'nuvro/team/helper/MEMBER.md': '' })
  // Whom the person starts themselves is no question.
  expect(await trust.mayStartTeam(folder)).toBe(true)
  expect([await trust.mayTeamWork(folder), questions().length]).toEqual([false, 1])
  // Settings would steer their engines.
  await trust.noteHired(folder, ['helper'])
  write({ '.claude/settings.json': '{}' })
  expect([await trust.mayTeamWork(folder), questions().length]).toEqual([false, 2])

  // After the project's removal, another folder may lie there, with teammates of the same names.
  await trust.forgetTrust(folder)
  await trust.mayTeamWork(folder)
  expect(questions()[2]).toContain('have ada and helper work')
})

test('who hires somebody there trusts the folder, but takes no refusal back, and is asked about what else it brings', async () => {
  const { folder, write, trust, answers, questions } = personWith()
  write({ 'nuvro/team/helper/MEMBER.md': '' })
  answers(REFUSE)
  await trust.mayRun(folder)
  expect([await trust.trustForTeam(folder), await trust.isTrusted(folder)]).toEqual([false, false])

  const other = personWith()
  other.write({ '.claude/settings.json': '{}' })
  expect([await other.trust.trustForTeam(other.folder), other.questions().length]).toEqual([false, 1])
  const own = personWith()
  expect([await own.trust.trustForTeam(own.folder), own.questions(), questions().length]).toEqual([
    true,
    [],
    1,
  ])
  // Switches that lay there are nobody's here. Those that the person turns on later stay.
  await own.trust.trustForTeam(own.folder)
  expect(own.switchAllOff).toHaveBeenCalledExactlyOnceWith(own.folder)
})

test('who lets a teammate work while the question is open waits for its answer', async () => {
  const { folder, write, trust, showMessageBox } = personWith()
  write({ 'nuvro/team/helper/MEMBER.md': '' })
  let switching: Promise<boolean> | undefined
  showMessageBox.mockImplementationOnce(async () => {
    switching = trust.trustForTeam(folder)
    return { response: REFUSE }
  })
  expect([await trust.mayRun(folder), await switching, await trust.isTrusted(folder)]).toEqual([
    false,
    false,
    false,
  ])
  expect(showMessageBox).toHaveBeenCalledOnce()
})

test('a question about a folder that has left the projects trusts nothing that lies there next', async () => {
  const { folder, write, trust, showMessageBox } = personWith()
  write({ 'apps/crm/crm.py': '' })
  showMessageBox.mockImplementationOnce(async (_, { signal }) => {
    await trust.forgetTrust(folder)
    expect(signal?.aborted).toBe(true)
    return { response: TRUST }
  })
  expect([await trust.mayRun(folder), await trust.isTrusted(folder)]).toEqual([false, false])
  await trust.mayRun(folder)
  expect(showMessageBox).toHaveBeenCalledTimes(2)
})

test('whoever had switched a teammate on before there was a list isn’t asked', async () => {
  const { home, folder, trust } = personWith()
  mkdirSync(join(home, 'Library/LaunchAgents'), { recursive: true })
  const label = 'example.member-always-on.sundial.ada.x'
  const plist = launchAgentPlist({
    ...{ label, intervalMinutes: 15, runAtLoad: true, home },
    programArguments: ['node', 'runner.js', '--project', folder, '--member', 'ada'],
  })
  writeFileSync(launchAgentPath(home, label), plist)
  expect(await trust.isTrusted(folder)).toBe(true)
  await trust.trust(home)
  expect(await trust.isTrusted(folder)).toBe(true)
})

test('the folder of chats without a project is not trusted, as an engine may unpack somebody’s files in it', async () => {
  const { home, page, trust, questions } = personWith()
  const scratch = join(home, '.tarquen/workspaces/_scratch')
  writeTree(scratch, { 'notes.md': '' })
  expect([await trust.isTrusted(scratch), await trust.isTrusted(join(scratch, '../p1'))]).toEqual([
    false,
    true,
  ])
  expect([await trust.askBeforeWork(scratch, page), questions()]).toEqual([false, []])
  writeTree(scratch, { '.claude/settings.json': '{"hooks":{"Stop":[{"command":"a"}]}}' })
  expect([await trust.askBeforeWork(scratch, page), await trust.isTrusted(scratch)]).toEqual([false, false])
  expect(questions()).toEqual(['This folder wants to run 1 command with Claude. Trust it?'])
  // An archive often has a folder of its own, which the person may add as a project.
  writeTree(scratch, { 'theirs/.mcp.json': '' })
  expect(await trust.isTrusted(join(scratch, 'theirs'))).toBe(false)
})
