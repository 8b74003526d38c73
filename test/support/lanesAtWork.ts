import { spawnSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createActiveWorker, createEngineLanes } from '../../src/lib/memberRuns/lanes'
import type { MemberOperateProgress } from '../../src/types'
import { temporaryFolder } from './temporaryFolder'

/** A tick's lanes in an empty project, which is also the home and the application folder. */
export function lanesAtWork(moreEnv: NodeJS.ProcessEnv = {}, isTrusted = true) {
  const root = temporaryFolder()
  const worker = createActiveWorker()
  const progress: MemberOperateProgress[] = []
  const env: NodeJS.ProcessEnv = { PATH: `${root}:${process.env.PATH}`, ...moreEnv }
  const onProgress = (record: MemberOperateProgress) => void progress.push(record)
  return {
    ...createEngineLanes({ root, env, home: root, appPath: root, isTrusted, worker, onProgress }),
    root,
    env,
    worker,
    progress,
    /** A program on the PATH that runs these lines of the shell. */
    program(lines: string, name = 'engine'): string {
      writeFileSync(join(root, name), `#!/bin/sh\n${lines}\n`, { mode: 0o755 })
      return join(root, name)
    },
  }
}

/** An ended orphan may stay in the list until the system collects it. */
export const hasEnded = (pid: number): boolean =>
  /^(?:Z|$)/.test(spawnSync('ps', ['-o', 'stat=', '-p', String(pid)], { encoding: 'utf8' }).stdout.trim())
