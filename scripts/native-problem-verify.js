#!/usr/bin/env node
/**
 * `native-problem-verify <regression>`: the gate of every fix of this application, run from the root of a checkout.
 * It runs in fresh clones, and a fix may not change it: so it is plain JavaScript, and imports nothing of ours.
 */
import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'

const { status, stdout, stderr } = verifyDesktopProblem(process.cwd(), process.argv[2] ?? '')
process.stdout.write(stdout)
process.stderr.write(stderr)
process.exitCode = status

/** @param {string} folder @param {string} regression */
function verifyDesktopProblem(folder, regression) {
  if (!/^scripts\/test-problem-[\da-f-]+\.js$/.test(regression) || !existsSync(join(folder, regression)))
    return {
      status: 1,
      stdout: '',
      stderr: 'The fix needs its own executable bug regression at the assigned path.',
    }

  const typecheck = [join(folder, 'node_modules/typescript/bin/tsc'), '--noEmit']
  const pages = existsSync(join(folder, 'tsconfig.page.json'))
    ? [[...typecheck, '-p', 'tsconfig.page.json']]
    : []
  for (const args of [typecheck, ...pages, [regression]]) {
    const { status, stdout, stderr, error } = spawnSync(process.execPath, args, {
      cwd: folder,
      env: { ...process.env, CI: '1', NATIVE_PROBLEM_SOURCE_ROOT: folder },
      encoding: 'utf8',
      timeout: 180_000,
      maxBuffer: 1024 * 1024,
    })
    if (status !== 0)
      return { status: status ?? 1, stdout: stdout ?? '', stderr: stderr || error?.message || '' }
  }
  return { status: 0, stdout: 'Typecheck and the assigned bug regression passed.', stderr: '' }
}
