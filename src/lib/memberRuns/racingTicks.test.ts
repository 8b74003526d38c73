import { once } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'esbuild'
import { expect, test } from 'vitest'
import { startBound } from '../../../test/support/boundProcess'
import { gitProject } from '../../../test/support/gitProject'
import { memberLoopFilePath } from './loopFiles'
import { spendPath } from './spend/spendFiles'

test('ticks that race and are killed take turns, lose no work and count every spend once', {
  timeout: 90_000,
}, async () => {
  const { home, env, root, project } = gitProject({ '.gitignore': '.nuvro/\n' })
  const program = join(home, 'tick.mjs')
  const entryPoints = ['test/support/racingTick.ts']
  await build({ entryPoints, outfile: program, bundle: true, platform: 'node', format: 'esm' })
  // Each has a time zone of its own: none may take another's start time for a stranger's.
  const tick = (name: string, TZ: string, lastStep = '') =>
    once(
      startBound(process.execPath, [program, root, 'ada', name, lastStep], {
        env: { ...env, TZ },
        stdio: 'inherit',
      }),
      'exit',
    )
  const head = project.run('rev-parse', 'HEAD')

  await tick('a', 'UTC', 'lease')
  await Promise.all([
    tick('b', 'Asia/Tokyo', 'lease'),
    tick('c', 'Europe/Paris', 'worktree'),
    tick('d', 'America/Lima', 'edit'),
    tick('e', 'Asia/Kolkata'),
    tick('f', 'UTC'),
  ])
  await tick('g', 'UTC')

  expect(readFileSync(join(home, 'turns.log'), 'utf8')).toMatch(/^((\w) begins\n\2 ends\n){7}$/)
  expect(project.run('diff', '--name-only', 'main', 'codex/member-operate/ada')).toBe(
    'd.md\ne.md\nf.md\ng.md',
  )
  const { runs, estCost, reservations } = JSON.parse(readFileSync(spendPath(root, 'ada'), 'utf8'))
  expect([runs, estCost, Object.keys(reservations)]).toEqual([4, 1_750_000, ['d']])
  expect(existsSync(memberLoopFilePath(root, 'ada', 'lock'))).toBe(false)
  expect([project.run('rev-parse', 'HEAD'), project.run('status', '--porcelain')]).toEqual([head, ''])
})
