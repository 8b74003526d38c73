/** A version manager's `python3` is a script that starts dozens of programs to find the real one. Tests ask it once. */
import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'

export function setup() {
  const asked = spawnSync('python3', ['-c', 'import sys; print(sys.executable)'], { encoding: 'utf8' })
  if (asked.status !== 0) return
  const folder = mkdtempSync(join(tmpdir(), 'nuvro-python-'))
  symlinkSync(asked.stdout.trim(), join(folder, 'python3'))
  process.env.PATH = folder + delimiter + process.env.PATH
  return () => rmSync(folder, { recursive: true, force: true })
}
