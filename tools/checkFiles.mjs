/** Finds mistakes that neither the compiler nor lint notices, and that would show only later or on another machine. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { importCircles } from './importCircles.mjs'
import { importSource } from './importSource.mjs'
import { root } from './root.mjs'
import { unlinkedScripts } from './scriptLinks.mjs'
import { caseClashes, sourceFiles } from './sourceFiles.mjs'

const files = sourceFiles()
/** @param {string} file */
const textOf = file => readFileSync(join(root, file), 'utf8')

const mayAskThePlatform = /^src\/(main\.ts|lib\/base\/machine\.ts|lib\/application\/startup\/)|\.test\.tsx?$/

const asksThePlatform = files.filter(
  file =>
    /^(src|scripts)\/.*\.tsx?$/.test(file) &&
    !mayAskThePlatform.test(file) &&
    /\b(process\.(platform|arch)|navigator\.platform)\b/.test(textOf(file)),
)

/** Areas that read and write mostly files in projects, where anybody may have put links. */
const worksInProjects =
  /^src\/lib\/(members|memberRuns|teamHub|tasks|companyShape|docs\/projectNotes|chat\/contextPack|orb\/context)\/.*(?<!\.test)\.ts$/
const mayFollowLinks = [
  // Temporary folders of their own.
  'memberRuns/isolation/outside',
  'memberRuns/progress/contribution',
  'memberRuns/score/gitEvidence',
  'tasks/missions/block/snapshot',
  // Git's folder, and the worktrees beside a project.
  'companyShape/steps/laneIntegration/localCommands',
  'memberRuns/lease/operateLease',
  'memberRuns/worktree/ownership',
  'memberRuns/worktree/prepareWorktree',
  'memberRuns/worktree/worktreeList',
  // The person's home.
  'teamHub/loopState',
  'teamHub/loop/launchAgent/staleWorkers',
  // Follows no link at all, and says so.
  'members/roster/pods',
].map(name => `src/lib/${name}.ts`)
const ownFiles = [...textOf('src/lib/projects/ownFiles.ts').matchAll(/^export .*?(?:const|function) (\w+)/gm)]
  .map(([, name]) => name)
  .join('|')
const importsLinkFollower = new RegExp(
  `^import \\{[^}]*\\b(${ownFiles})\\b[^}]*\\} from '(node:fs|.*/base/files/)`,
  'm',
)
const followsAnyLink = files.filter(
  file =>
    worksInProjects.test(file) && !mayFollowLinks.includes(file) && importsLinkFollower.test(textOf(file)),
)

/** Handlers are searched by name, since only a running application could ask the bridge itself. */
const { members } = await importSource('bridge/members/index.ts')
const mainSide = files.filter(file => /^src\/(assembly|features|lib)\/.*(?<!\.test)\.ts$/.test(file))
const namedThere = new Set(mainSide.flatMap(file => textOf(file).match(/\w[\w.]*/g) ?? []))
/** `onOpenThread` is an exception: pages listen to it, but so far nothing sends it. */
const unanswered = Object.keys(members).filter(name => !namedThere.has(name) && name !== 'onOpenThread')

const modules = files.filter(file => /^(bridge|scripts|shell|src)\/.*(?<!\.test|\.d)\.tsx?$/.test(file))
const circles = await importCircles(root, modules)

const faults = [
  ...circles.map(circle => `These import each other in a circle: ${circle.join(' → ')}`),
  ...caseClashes(files).map(([one, other]) => `${one} and ${other} differ only in case: rename one.`),
  ...asksThePlatform.map(
    file => `${file} asks for the platform itself: hand it the Machine (src/lib/base/machine.ts).`,
  ),
  ...followsAnyLink.map(
    file => `${file} would follow a link out of a project: import from src/lib/projects/ownFiles.ts instead.`,
  ),
  ...unanswered.map(name =>
    members[name].kind === 'event'
      ? `Nothing in the main process pushes "${name}" of bridge/members/.`
      : `Nothing in the main process answers "${name}" of bridge/members/: handle it in src/features/.`,
  ),
  ...unlinkedScripts().map(
    name => `scripts/${name} can't be started from a shell: npm run format makes its link.`,
  ),
]
for (const fault of faults) console.error(fault)
if (faults.length > 0) process.exitCode = 1
