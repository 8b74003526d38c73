/** A project, and an application folder with the loop's scripts, built. They run against the tool's stand-in. */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { build } from 'esbuild'
import { parseLastJsonLine } from '../../src/lib/base/json/trailingJson'
import { createScriptHost } from '../../src/lib/teamHub/loop/scriptHost'
import { scripts } from '../../tools/bundles.mjs'
import { fakeNuvro } from '../fakes/nuvro/fakeNuvro'
import { writeTree } from './cloudFolders/trees'
import { temporaryFolder } from './temporaryFolder'

const NAMES = [
  'team-hub-loop-runner',
  'team-hub-loop-cadence',
  'team-hub-loop-launch-agent',
  'run-background-cli',
  'company-shape-status',
  'prune-receipts',
  'dozadur-irerod-task-worker',
  'codex-outside',
]

const { outputFiles } = await build({
  ...scripts(NAMES.map(name => `scripts/${name}.ts`)),
  sourcemap: false,
  write: false,
})

export function teamLoopAtWork(moreEnv: NodeJS.ProcessEnv = {}) {
  const home = temporaryFolder()
  const [appPath, projectPath] = [join(home, 'app'), join(home, 'R&D garden')]
  const tool = fakeNuvro()
  const env = {
    PATH: process.env.PATH,
    HOME: home,
    // A Mac would put every pass into its real sandbox.
    TARQUEN_FAKE_MACHINE: linuxMachine(),
    TEAM_HUB_LOOP_SKIP_MEMBER_OPERATE: '1',
    ...tool.env,
    ...moreEnv,
  }
  const host = createScriptHost(appPath, env)
  const giveScript = (file: string, text: string) => writeTree(appPath, { [`dist/scripts/${file}`]: text })
  for (const { path, text } of outputFiles) giveScript(basename(path), text)
  writeTree(appPath, { 'package.json': '{ "type": "module" }' })
  writeTree(projectPath, {})

  const read = (path: string) => JSON.parse(readFileSync(path, 'utf8'))
  const runs = join(projectPath, 'nuvro/runs')
  return {
    home,
    appPath,
    projectPath,
    tool,
    env,
    host,
    read,
    /** Puts a program of the test's own in a script's place. */
    giveScript: (name: string, text: string) => giveScript(`${name}.js`, text),
    /** A file in the project's `.nuvro/state/`: text as it is, anything else as JSON. */
    giveState: (name: string, value: unknown) =>
      writeTree(projectPath, {
        [`.nuvro/state/${name}`]: typeof value === 'string' ? value : JSON.stringify(value),
      }),
    state: (name: string) => read(join(projectPath, '.nuvro/state', name)),
    /** The oldest first. */
    receipts: (kind: string) =>
      (existsSync(runs) ? readdirSync(runs) : [])
        .filter(name => name.startsWith(`${kind}-2`) && name.endsWith('.json'))
        .map(name => read(join(runs, name))),
    /** The tool's calls so far, each as one line. */
    commands: () => tool.calls().map(({ args }) => args.join(' ')),
    /** Runs a script for the project. `line` is what it answered with, on either stream. */
    async run(name: string, args = '', env?: NodeJS.ProcessEnv) {
      const words = host.scriptWords(name, ['--project', projectPath, ...args.split(' ').filter(Boolean)])
      const ran = await host.run(words, { env })
      return { ...ran, line: parseLastJsonLine(ran.stdout || ran.stderr) as { receiptPath: string } }
    },
  }
}

export function linuxMachine(): string {
  const folder = temporaryFolder()
  writeTree(folder, { 'machine.json': JSON.stringify({ platform: 'linux', arch: 'x64', programs: [] }) })
  return folder
}
