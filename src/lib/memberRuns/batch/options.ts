import { join, resolve } from 'node:path'
import { scriptPathIn } from '../../base/process/scriptLauncher'
import { clampInteger } from '../../base/text/clampInteger'
import { isoFileStamp } from '../../base/text/timeTexts'
import { AGENT_ENGINES } from '../../engines/engineFacts'
import { runsFolder } from '../../projects/runsFolder'
import { readCommandLine } from '../tick/command/commandLine'

export const USAGE = `Runs one tick for each of several team members, and writes one receipt.

  member-operate-batch                                      plan them (dry run)
  member-operate-batch --execute --confirm-autonomy-policy  do the work

  --project <path>                the project (the working folder)
  --members <a,b,c>               these, instead of nuvro/team/ROSTER.json or all
  --limit <1-50>                  how many members (10)
  --concurrency <1-10>            how many at once (the limit)
  --seek-work                     one at a time, past those that rest, until --limit of them have worked
  --max-wall <30-1800>            seconds for each (900)
  --json                          print the receipt
  --out-dir <path>                --receipt <path>
  --member-operate-script <path>  what runs for each member
  --help, -h

Passed on to each tick: --agent <${AGENT_ENGINES.join('|')}>, --model, --codex-model, --codex-effort,
--devin-model, --live-proof, --force`

export interface BatchPlace {
  args: string[]
  env: NodeJS.ProcessEnv
  cwd: string
  appPath: string
}

export type BatchOptions = ReturnType<typeof readBatchOptions>

export function readBatchOptions({ args, env, cwd, appPath }: BatchPlace, start: Date) {
  const { has, value } = readCommandLine(args)
  const path = (name: string, fallback: string) => resolve(cwd, value(name) ?? fallback)
  const root = path('--project', cwd)
  const outDir = path('--out-dir', runsFolder(root))
  const limit = clampInteger(value('--limit'), 1, 50, 10)
  const seekWork = has('--seek-work') && has('--execute') && !has('--live-proof')
  return {
    root,
    env,
    limit,
    seekWork,
    concurrency: seekWork ? 1 : clampInteger(value('--concurrency') ?? limit, 1, 10, Math.min(limit, 10)),
    maxWallSeconds: clampInteger(value('--max-wall'), 30, 1800, 900),
    receiptPath: path('--receipt', join(outDir, `member-operate-batch-${isoFileStamp(start)}.json`)),
    script: path('--member-operate-script', scriptPathIn(appPath, 'member-operate')),
    members: (value('--members')?.split(',') ?? []).map(slug => slug.trim()).filter(Boolean),
    execute: has('--execute'),
    confirmed: has('--confirm-autonomy-policy') || env.MEMBER_OPERATE_AUTONOMY_CONFIRMED === '1',
    agent: AGENT_ENGINES.find(engine => engine === value('--agent')) ?? null,
    model: value('--model') ?? null,
    codexModel: value('--codex-model') ?? null,
    codexEffort: value('--codex-effort') ?? null,
    devinModel: value('--devin-model') ?? null,
    liveProof: has('--live-proof'),
    force: has('--force'),
    json: has('--json'),
    help: has('--help') || has('-h'),
  }
}
