/** The pain finder with all that it drives: a real team checkout with a remote, and stand-ins for the tools. */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { appendJsonLinesSync, parseJsonLines } from '../../src/lib/base/files/jsonLinesFile'
import { createProcessCapture } from '../../src/lib/base/process/runProcessCapture'
import { createPainFinder } from '../../src/lib/pains/finder/painFinder'
import { createGateSweep } from '../../src/lib/pains/gateSweep/gateSweep'
import { createCodeHost } from '../../src/lib/pains/handoff/codeHost'
import { createPainHandoff } from '../../src/lib/pains/handoff/painHandoff'
import { createTaskTool } from '../../src/lib/pains/handoff/taskTool'
import { findTeamRoot } from '../../src/lib/pains/handoff/teamRoot'
import { painFiles } from '../../src/lib/pains/painFiles'
import { fakeGh } from '../fakes/gh/fakeGh'
import { gitProject } from './gitProject'
import { nuvroCliAtWork } from './nuvroCliAtWork'

const MEMBERS = ['validator', 'health-sentinel', 'devin-engine-owner', 'voice-owner']

export const RED_TEST = 'console.error("the kettle is cold"); process.exit(1)'

/** The application's own source, with its team and these tests on main. */
export function teamCheckout(tests: Record<string, string> = {}) {
  const checkout = gitProject({
    'package.json': JSON.stringify({ name: 'project-tarquen', type: 'module' }),
    'scripts/gate-sweep.js': readFileSync(new URL('../fakes/gateSweep/gateSweep.js', import.meta.url)),
    ...Object.fromEntries(MEMBERS.map(slug => [`nuvro/team/${slug}/MEMBER.md`, `# ${slug}\n`])),
    ...tests,
  })
  const colleague = checkout.publish()
  const inboxPath = (slug: string) => `nuvro/team/${slug}/feedback.md`
  const inbox = (slug: string) => textIn(join(checkout.root, inboxPath(slug)))
  return {
    ...checkout,
    inbox,
    /** Like a person in an editor. */
    tick: (slug: string, tag: string) =>
      checkout.project.write({ [inboxPath(slug)]: inbox(slug).replace(`- [ ] ${tag}`, `- [x] ${tag}`) }),
    switchOnAutoland: () => checkout.project.write({ '.nuvro/policy/autoland.json': '{"enabled":true}' }),
    pushToMain(files: Record<string, string>) {
      colleague.commit(files)
      colleague.run('push')
    },
  }
}

/** A hundred turns. The first `failed` ones had an expired token. */
export const hundredTurns = (ts: number, failed: number) =>
  Array.from({ length: 100 }, (_, turn) => [
    { ts, kind: 'turn_start', requestId: `${ts}-${turn}` },
    {
      ts,
      kind: 'turn_end',
      requestId: `${ts}-${turn}`,
      ok: turn >= failed,
      ...(turn < failed && { error: 'token expired' }),
    },
  ]).flat()

export function painsAtWork(tests?: Record<string, string>) {
  const team = teamCheckout(tests)
  const dataFolder = join(team.home, '.tarquen')
  const files = painFiles(dataFolder)
  const gh = fakeGh()
  const { tool, nuvroCli } = nuvroCliAtWork(team.home)
  const agentPathEnv = () => ({ ...team.env, ...gh.env, ELECTRON_RUN_AS_NODE: '1' })
  const runProcessCapture = createProcessCapture({ agentPathEnv, defaultSpawnCwdAsync: async cwd => cwd! })
  const clock = { ahead: 0 }
  const common = {
    dataFolder,
    now: () => Date.now() + clock.ahead,
    resolveTeamRoot: () =>
      findTeamRoot({
        env: {},
        isTrusted: async () => true,
        listProjectRoots: async () => [null, team.home, team.root],
      }),
  }
  const sweep = createGateSweep({ ...common, agentPathEnv, runProcessCapture })
  const handoff = createPainHandoff({
    ...common,
    tasks: createTaskTool(nuvroCli.spawnNuvroCliAsync),
    // The stand-in starts no children, and looking for them after each of many calls takes long.
    codeHost: createCodeHost((gh, args, options) =>
      runProcessCapture(gh, args, { ...options, isTied: false }),
    ),
    agentCommitEmail: 'agent@nuvro.example',
  })
  return {
    team,
    files,
    gh,
    tool,
    clock,
    sweep,
    handoff,
    finder: createPainFinder({ ...common, personName: 'Ann', sweep, handoff }),
    nuvro: (...args: string[]) => nuvroCli.spawnNuvroCliAsync(args, { cwd: team.root, timeoutMs: 60_000 }),
    log: (rows: object[]) => appendJsonLinesSync(join(dataFolder, 'telemetry.jsonl'), rows),
    /** The steps of all handoffs so far. */
    steps: () => rowsIn(files.history).flatMap(({ event }) => event ?? []),
  }
}

export const rowsIn = (file: string) => parseJsonLines(textIn(file))

const textIn = (file: string) => (existsSync(file) ? readFileSync(file, 'utf8') : '')
