import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { buildScript } from '../../../test/support/sampleScript/build'
import type { Measure } from '../measurement'
import { withHome } from '../running'

const fileCount = 5000
const rounds = 5

/** Measures a whole tick. The tool and the engine answer at once. */
export const measure: Measure = () =>
  withHome(async home => {
    const script = await buildScript(join(home, 'app'), 'scripts/member-operate.ts')
    const root = join(home, 'garden')
    const env = { PATH: process.env.PATH, HOME: home, NUVRO_BIN: join(home, 'tool') }
    const run = (program: string, ...args: string[]) =>
      execFileSync(program, args, { cwd: root, env, stdio: 'pipe' })
    function write(path: string, text: string, mode = 0o644) {
      mkdirSync(dirname(join(home, path)), { recursive: true })
      writeFileSync(join(home, path), text, { mode })
    }

    write('.gitconfig', '[user]\nname=Ann\nemail=ann@example.com\n')
    write('tool', `#!/bin/sh\necho '{"decision":"tick"}'\n`, 0o755)
    write('engine', '#!/bin/sh\necho $$ >> a.md; git add a.md; git commit -qm a\n', 0o755)
    const members = Array.from({ length: rounds }, (_, index) => `member-${index}`)
    for (const member of members) write(`garden/nuvro/team/${member}/MEMBER.md`, '# A member\n')
    for (let file = 0; file < fileCount; file++)
      write(`garden/src/${file % 100}/${file}.ts`, `// ${file}\n`.repeat(200))
    run('sh', '-c', 'git init && git add -A && git commit -qm all')

    function timeOfTick(member: string): number {
      const started = performance.now()
      run(
        process.execPath,
        script,
        member,
        '--execute',
        '--confirm-autonomy-policy',
        '--codex-bin',
        join(home, 'engine'),
      )
      return performance.now() - started
    }
    return ['cuts', 'resumes'].map(how => ({
      name: `A tick that ${how} its worktree, among 5,000 files`,
      unit: 'ms',
      runs: members.map(timeOfTick),
      aim: 1500,
    }))
  })
