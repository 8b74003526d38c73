/** `<base> <head> <tree>`: prints the patch between two commits. Runs alone in the sandbox. */
import { spawnSync } from 'node:child_process'

const env = {
  ...Object.fromEntries(Object.entries(process.env).filter(([name]) => !name.startsWith('GIT_'))),
  GIT_CONFIG_NOSYSTEM: '1',
  GIT_CONFIG_GLOBAL: '/dev/null',
  GIT_OPTIONAL_LOCKS: '0',
}

const [base = '', head = '', tree = ''] = process.argv.slice(2)
if (![base, head, tree].every(id => /^[\da-f]{40,64}$/.test(id))) throw new Error('Invalid retry object')
if (git('rev-parse', `${head}^{tree}`).trim() !== tree) throw new Error('Retry tree changed')
git('merge-base', '--is-ancestor', base, head)
process.stdout.write(
  git('diff', '--no-ext-diff', '--no-textconv', '--no-renames', '--binary', base, head, '--'),
)

/** @param {string[]} args */
function git(...args) {
  const { status, stdout, stderr } = spawnSync(
    'git',
    ['--no-pager', '-c', 'core.hooksPath=/dev/null', '-c', 'core.fsmonitor=false', ...args],
    { env, encoding: 'utf8', timeout: 15_000, maxBuffer: 256 * 1024 },
  )
  if (status !== 0) throw new Error(stderr || 'Retry object read failed')
  return stdout
}
