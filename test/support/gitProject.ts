import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { createGit } from '../../src/lib/base/process/git'
import { temporaryFolder } from './temporaryFolder'

type Files = Record<string, string | Buffer>

/** A real repository with one commit on `main`, with room beside it, and a git that knows nothing of this machine's. */
export function gitProject(files: Files = { 'README.md': 'A garden\n' }) {
  const home = temporaryFolder()
  const env = { PATH: process.env.PATH, HOME: home, GIT_CONFIG_NOSYSTEM: '1' }
  writeFileSync(
    join(home, '.gitconfig'),
    '[user]\nname=Ann\nemail=ann@example.com\n[init]\ndefaultBranch=main\n',
  )

  function checkoutAt(path: string) {
    const run = (...args: string[]) =>
      execFileSync('git', args, { cwd: path, env, encoding: 'utf8', stdio: 'pipe' }).trim()
    function write(files: Files) {
      for (const [name, content] of Object.entries(files)) {
        mkdirSync(dirname(join(path, name)), { recursive: true })
        writeFileSync(join(path, name), content)
      }
    }
    function commit(files: Files, ...options: string[]) {
      write(files)
      run('add', '-A')
      run('commit', '-m', `Write ${Object.keys(files)[0]}`, ...options)
    }
    return { path, run, write, commit }
  }

  const beside = checkoutAt(home)
  beside.run('init', 'garden')
  const project = checkoutAt(join(home, 'garden'))
  project.commit(files)

  /** Gives the project an `origin`, and answers with somebody else's clone of it. */
  function publish() {
    beside.run('clone', '--bare', 'garden', 'origin.git')
    beside.run('clone', 'origin.git', 'colleague')
    project.run('remote', 'add', 'origin', join(home, 'origin.git'))
    project.run('fetch', 'origin')
    return checkoutAt(join(home, 'colleague'))
  }

  return {
    home,
    env,
    git: createGit(() => env, { runsItsPrograms: true }),
    root: project.path,
    project,
    checkoutAt,
    publish,
  }
}

export type GitCheckout = ReturnType<typeof gitProject>['project']
