import { execFileSync } from 'node:child_process'
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { trustedFolder } from '../../../test/support/trustedFolder'
import { createFileQueue } from '../base/files/fileQueue'
import { listCustomSlashCommands } from '../chat/commands/customCommands'
import { buildLocalContextPack } from '../chat/contextPack/contextPack'
import { loadNuvro2MemberIdentity } from '../cloudEngine/context/memberBriefing'
import { loadNuvro2TeamSnapshot } from '../cloudEngine/context/teamSnapshot'
import { listProjectNuvroLogSummaries } from '../docs/projectNotes/dailyLog'
import { readProjectNuvroDocContent, readWorkingFolderBrief } from '../docs/projectNotes/subjectDocs'
import { discoverCursorLocalSkillManifests } from '../engines/skills/skillManifests'
import { acquireOperateLease } from '../memberRuns/lease/operateLease'
import { memberLoopFilePath } from '../memberRuns/loopFiles'
import { appendDecision } from '../memberRuns/measurement/decisions'
import { memberFeedbackInboxPath, writeMemberFeedbackInbox } from '../members/desk/feedbackInbox'
import { loadLocalSkills } from '../members/hiring/localSkills'
import { createLoopsState } from '../members/loops/loopsState'
import { clearMemberStopRequest } from '../members/loops/stopRequest'
import { memberNameIn, memberProfilePath } from '../members/memberFiles'
import { readLocalProjectTeam } from '../members/roster/localTeam'
import { appendOrbChoice } from '../orb/context/appendOrbChoice'
import { collectOrbContext } from '../orb/context/orbContext'
import { createTrustedFolders } from '../security/folderTrust/trustedFolders'
import { createDesktopTask } from '../tasks/projection/createDesktopTask'
import { taskProjectionPath } from '../tasks/projection/taskProjection'
import { readProjectReviewInboxItems } from '../tasks/review/reviewInbox'
import { teamHubLoopControlPath } from '../teamHub/hubLoop'
import { createLoopFiles } from '../teamHub/loop/control/loopFiles'
import { writeReceipt } from '../teamHub/loop/receipts'
import { appendFile, mkdirSync as makeOwnFolder } from './ownFiles'
import { refuseForeignFolders } from './ownFolders'
import { readProjectJson } from './projectJson'
import { layStaticSkeleton } from './setup/staticSkeleton'

const SECRET = 'quokka'
const now = new Date(2026, 2, 4, 9, 5)
const files = createFileQueue()
const home = '/nowhere'

type Place = 'outside' | 'inside'

/**
 * A project in which one name on the way to a file is a link, to a place that has all of the rest. The person works in the
 * project through a link of their own.
 */
function projectWithLink(file: string, text: string | undefined, at: string, place: Place) {
  const [work, away] = [temporaryFolder(), temporaryFolder()]
  const root = join(work, 'garden')
  symlinkSync(temporaryFolder(), root)
  const target = place === 'outside' ? away : join(root, 'shared')
  mkdirSync(join(target, dirname(file)), { recursive: true })
  if (text !== undefined) writeFileSync(join(target, file), text)
  mkdirSync(join(root, dirname(at)), { recursive: true })
  symlinkSync(join(target, at), join(root, at))
  return { root, target }
}

/** Each name on the way in turn: "nuvro", "nuvro/team" and so on. */
const namesOnTheWay = (file: string) =>
  file.split('/').map((_, last, names) => names.slice(0, last + 1).join('/'))

const contentsOf = (folder: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .map(entry => {
      const path = join(entry.parentPath, entry.name)
      return entry.isFile() ? `${path}: ${readFileSync(path, 'utf8')}` : path
    })
    .sort()

const markdown = `---\nname: ${SECRET}\ndescription: ${SECRET}\n---\n# ${SECRET}\n- a ${SECRET} bug\n`
const tasks = JSON.stringify({
  schema: 'nuvro.task_projection.v1',
  tasks: [{ title: SECRET, status: 'claimed' }],
})

test.each<[who: string, file: string, text: string, read: (root: string) => unknown]>([
  ['every engine', 'nuvro/nuvro.md', markdown, root => readWorkingFolderBrief(root, now)],
  [
    'every engine of the day',
    'nuvro/logs/2026/2026-03-04.md',
    markdown,
    root => readWorkingFolderBrief(root, now),
  ],
  [
    'a teammate',
    'nuvro/team/ada/MISSION.md',
    markdown,
    root => readProjectNuvroDocContent(root, 'team', 'ada'),
  ],
  [
    'a feature',
    'nuvro/features/pond/idea.md',
    markdown,
    root => readProjectNuvroDocContent(root, 'feature', 'pond'),
  ],
  [
    'a log',
    'nuvro/team/ada/logs/2026-03-04.md',
    `## ${SECRET}`,
    root => listProjectNuvroLogSummaries(join(root, 'nuvro/team/ada')),
  ],
  ['the roster', 'nuvro/team/ada/MEMBER.md', markdown, root => readLocalProjectTeam(root)],
  [
    'the first teammate',
    'nuvro/team/nuvro/MEMBER.md',
    markdown,
    root => loadNuvro2MemberIdentity({ cwd: root, memberSlug: 'nuvro' }),
  ],
  ['the cloud engine', '.nuvro/state/tasks.projection.json', tasks, root => loadNuvro2TeamSnapshot(root)],
  [
    'the context pack',
    'nuvro/lessons.md',
    markdown,
    root =>
      buildLocalContextPack({
        message: `fix the ${SECRET} bug`,
        root,
        enabled: true,
        runGit: async () => ({ ok: false }) as never,
      }),
  ],
  ['hiring', 'nuvro/skills/dig/SKILL.md', `name: ${SECRET}`, loadLocalSkills],
  [
    'the skills',
    'nuvro/skills/dig/SKILL.md',
    markdown,
    root => discoverCursorLocalSkillManifests({ home, env: {}, ...trustedFolder }, root),
  ],
  [
    'the slash commands',
    '.claude/commands/dig.md',
    markdown,
    root => listCustomSlashCommands(root, { homeDir: home, ...trustedFolder }),
  ],
  [
    'the decisions',
    'nuvro/features/review-inbox/items/a.md',
    `# ${SECRET}\n> id: a`,
    root => readProjectReviewInboxItems(root),
  ],
  [
    'the newest run',
    '.nuvro/state/member-loops/ada.latest.json',
    JSON.stringify({ next: SECRET }),
    root => readProjectJson(root, memberLoopFilePath(root, 'ada', 'latest')),
  ],
])('%s reads %s, but not through a link out of the project', async (_, file, text, read) => {
  const finds = async (at: string, place: Place) => {
    const { root } = projectWithLink(file, text, at, place)
    return JSON.stringify(await read(root))
      .replaceAll(root, '')
      .includes(SECRET)
  }
  const [first, ...others] = namesOnTheWay(file)
  expect(await finds(first!, 'inside')).toBe(true)
  for (const at of [first!, ...others]) expect([at, await finds(at, 'outside')]).toEqual([at, false])
})

const decision = {
  action: 'drop',
  card_id: 'c1',
  member: 'ada',
  minutes_to_decide: 1,
  checked_by: 'codex',
}

test.each<[what: string, file: string, write: (root: string) => unknown]>([
  [
    'a spend limit',
    '.nuvro/state/member-loops.json',
    root => createLoopsState(files).updateMemberRow(root, 'ada', () => ({ cap: 1 })),
  ],
  [
    'a lease',
    '.nuvro/state/member-loops/ada.lock.json',
    root => acquireOperateLease({ root, member: 'ada', maxWallSeconds: 9 }),
  ],
  [
    'an end of a stop',
    '.nuvro/state/member-loops/ada.stop.json',
    root => clearMemberStopRequest(root, 'ada'),
  ],
  ['a decision', 'nuvro/team/validator/decisions.jsonl', root => appendDecision(root, decision)],
  [
    'a wish',
    'nuvro/team/ada/feedback.md',
    root => writeMemberFeedbackInbox(memberFeedbackInboxPath(root, 'ada'), 'Dig.'),
  ],
  ['a task', '.nuvro/state/tasks.projection.json', root => createDesktopTask(root, { title: 'Dig' })],
  ["a task's event", '.nuvro/state/task_episodes.jsonl', root => createDesktopTask(root, { title: 'Dig' })],
  [
    "the loop's pause",
    '.nuvro/state/team-hub-loop-control.json',
    root => createLoopFiles(files).save(teamHubLoopControlPath(root), {}),
  ],
  ['a receipt', 'nuvro/runs/receipt.json', root => writeReceipt(root, 'receipt', {})],
  ['a new skeleton', 'nuvro/wiki/README.md', root => layStaticSkeleton(root, '1')],
  ['a chosen move', 'now.md', root => appendOrbChoice(root, 'Dig')],
])('%s is written to %s, but not through a link out, nor where no project is', async (_, file, write) => {
  async function changes(at: string, place: Place, text?: string) {
    const { root, target } = projectWithLink(file, text, at, place)
    const before = contentsOf(target)
    await Promise.resolve(root)
      .then(write)
      .catch(() => {})
    return String(contentsOf(target)) !== String(before)
  }
  const [first, ...others] = namesOnTheWay(file)
  expect((await changes(first!, 'inside')) || (await changes(first!, 'inside', '{}'))).toBe(true)
  for (const at of [first!, ...others])
    for (const text of ['{}', undefined])
      expect([at, await changes(at, 'outside', text)]).toEqual([at, false])

  const moved = join(temporaryFolder(), 'garden')
  await Promise.resolve(moved)
    .then(write)
    .catch(() => {})
  expect(existsSync(moved)).toBe(false)
})

test('a trusted project may have its whole folder elsewhere, and then its files have to lie there', async () => {
  const home = temporaryFolder()
  vi.stubEnv('HOME', home)
  const { root, target } = projectWithLink('nuvro/nuvro.md', markdown, 'nuvro', 'outside')
  const brief = async () => (await readWorkingFolderBrief(root, now)).content
  expect(await brief()).toBeNull()
  await createTrustedFolders({ home, ...files }).trust(root)
  expect(await brief()).toContain(SECRET)
  await refuseForeignFolders(root)
  makeOwnFolder(join(root, 'nuvro/wiki'))
  writeFileSync(join(target, 'nuvro/lease.json'), '{"held":true}')
  expect(await readProjectJson(root, 'nuvro/lease.json')).toEqual({ held: true })

  symlinkSync(join(temporaryFolder(), 'MAP.md'), join(target, 'nuvro/MAP.md'))
  await expect(appendFile(join(root, 'nuvro/MAP.md'), 'x')).rejects.toThrow('leads out')
})

test('a pipe or a giant file among the notes holds nobody up', async () => {
  const root = temporaryFolder()
  mkdirSync(join(root, 'nuvro/team/ada'), { recursive: true })
  mkdirSync(join(root, '.nuvro/state'), { recursive: true })
  const pipe = join(root, 'nuvro/nuvro.md')
  const profile = memberProfilePath(root, 'ada')
  execFileSync('mkfifo', [pipe, profile, join(root, 'now.md'), taskProjectionPath(root)])
  expect(await readWorkingFolderBrief(root, now)).toEqual({ content: null })
  expect(await memberNameIn(root, 'ada')).toBe('ada')
  expect(await readProjectJson(root, taskProjectionPath(root))).toBeNull()
  expect((await collectOrbContext(root, { threads: [], now: +now })).greeting_facts.hasNow).toBe(false)
  await expect(appendFile(pipe, 'x')).rejects.toThrow('is a pipe')

  rmSync(profile)
  writeFileSync(profile, '# Ada\n')
  expect(await memberNameIn(root, 'ada')).toBe('Ada')
  truncateSync(profile, 2 ** 26)
  expect(await memberNameIn(root, 'ada')).toBe('ada')
})

test('a link to a key that lies in the project is followed by nobody, and one to ordinary notes is', async () => {
  const root = temporaryFolder()
  mkdirSync(join(root, 'nuvro/team/ada/logs'), { recursive: true })
  mkdirSync(join(root, '.git/hooks'), { recursive: true })
  writeFileSync(join(root, '.env'), SECRET)
  writeFileSync(join(root, 'CLAUDE.md'), 'Water at dawn.')
  symlinkSync('../.env', join(root, 'nuvro/nuvro.md'))
  symlinkSync('../CLAUDE.md', join(root, 'nuvro/MAP.md'))
  expect(await readWorkingFolderBrief(root, now)).toEqual({
    content: expect.stringMatching(/^--- nuvro\/MAP.*Water at dawn\.$/s),
  })
  symlinkSync('../../../../.git/hooks/pre-commit', join(root, 'nuvro/team/ada/logs/today.md'))
  await expect(appendFile(join(root, 'nuvro/team/ada/logs/today.md'), 'x')).rejects.toThrow('or to its keys')
  expect(readdirSync(join(root, '.git/hooks'))).toEqual([])
})
