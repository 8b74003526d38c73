/** The steps of the feedback batch at work in a project of the test's own. */
import { symlinkSync } from 'node:fs'
import { basename, join } from 'node:path'
import { build } from 'esbuild'
import { BATCH_PRS, DOCUMENTS } from '../../src/lib/companyShape/batch'
import { runStep, type Step } from '../../src/lib/companyShape/steps/frame/step'
import { createScriptHost } from '../../src/lib/teamHub/loop/scriptHost'
import { scripts } from '../../tools/bundles.mjs'
import { scriptNames } from '../../tools/scriptLinks.mjs'
import { fakeGh } from '../fakes/gh/fakeGh'
import { fakeNuvro, fakeNuvroBin } from '../fakes/nuvro/fakeNuvro'
import { writeTree } from './cloudFolders/trees'
import { batchProject } from './companyShape'
import { gitProject } from './gitProject'
import { temporaryFolder } from './temporaryFolder'

const OPEN_FEEDBACK = ['0a1b2c3d', '4e5f6a7b']

let built: ReturnType<typeof buildScripts> | undefined

/** `args` are a list, or one text with blanks between them. */
export function stepsAtWork(env: NodeJS.ProcessEnv = {}) {
  const project = batchProject()
  const appPath = temporaryFolder()
  const giveFile = (name: string, text: string) => writeTree(appPath, { [`dist/scripts/${name}`]: text })
  const listOf = (args: string | string[]) => (Array.isArray(args) ? args : args.split(' ').filter(Boolean))
  writeTree(appPath, { 'package.json': '{ "type": "module" }' })
  project.write(DOCUMENTS.inboxItem, '# Feedback PR batch\n\nFeedback Queue (3 items)\n')
  project.write(DOCUMENTS.decisionTrace, `expected_open_feedback_ids: ${OPEN_FEEDBACK.join(', ')}\n`)

  return {
    ...project,
    appPath,
    env,
    /** Replaces a step by a program of the test's own. */
    giveStep: (kind: string, text: string) => giveFile(`feedback-batch-${kind}.js`, text),
    /** For steps that start others, and for `script`. */
    async installScripts() {
      built ??= buildScripts()
      for (const { path, text } of (await built).outputFiles) giveFile(basename(path), text)
    },

    /** Runs in this process, with a clock that stands still. Rejects with the step's error. */
    async run(step: Step, args: string | string[] = [], stop = new AbortController().signal) {
      let stderr = ''
      const { exitStatus, output } = await runStep(step, {
        args: listOf(args),
        cwd: project.root,
        env,
        appPath,
        now: () => project.now,
        writeError: text => {
          stderr += text
        },
        catchStop: () => stop,
      })
      return { exitStatus, receipt: JSON.parse(output), stderr }
    },

    /** A process, by the script's full name. */
    async script(name: string, args: string | string[] = []) {
      const host = createScriptHost(appPath, env)
      const { status, stdout, stderr } = await host.run(host.scriptWords(name, listOf(args)), {
        cwd: project.root,
      })
      return {
        exitStatus: status,
        receipt: stdout.startsWith('{') ? JSON.parse(stdout) : null,
        stdout,
        stderr,
      }
    },
  }
}

/**
 * Has all that the steps read: the backend with its bare origin, the code host, the feedback queue. All pull requests
 * are open and clean, but only those of `fetchable` have a branch, which takes a while to make.
 */
export function liveBatch(fetchable: number[] = []) {
  const {
    home,
    env,
    project: backend,
    publish,
  } = gitProject({ 'README.md': 'A backend\n', 'old.py': 'AGE = 1\n' })
  backend.run('branch', '--move', 'master')
  const colleague = publish()
  const [gh, nuvro] = [fakeGh(), fakeNuvro()]
  const tools = temporaryFolder()
  symlinkSync(fakeNuvroBin, join(tools, 'nuvro'))
  const entries = [...OPEN_FEEDBACK.map(id => `[OPEN] id:${id}`), '[RESOLVED] id:8c9d0e1f']
  nuvro.answer({ 'feedback list': { prints: ['Feedback Queue (3 items)', ...entries].join('\n') } })

  /** One commit on top of master. Null deletes a file. */
  function push(ref: string, files: Record<string, string | null>): string {
    colleague.run('checkout', '--detach', 'origin/master')
    for (const [name, content] of Object.entries(files)) {
      if (content === null) colleague.run('rm', name)
      else colleague.write({ [name]: content })
    }
    colleague.commit({})
    colleague.run('push', 'origin', `+HEAD:${ref}`)
    return colleague.run('rev-parse', 'HEAD')
  }

  /** A second time, it is a push that replaces the history. */
  const openPull = (number: number, files: Record<string, string | null>) =>
    gh.putPull({ number, headRefOid: push(`refs/pull/${number}/head`, files) })
  for (const number of BATCH_PRS) gh.putPull({ number, baseRefName: 'master', mergeStateStatus: 'CLEAN' })
  for (const number of fetchable) openPull(number, { [`change-${number}.txt`]: `Change ${number}\n` })

  return {
    ...stepsAtWork({
      ...env,
      ...nuvro.env,
      ...gh.env,
      PATH: `${tools}:${gh.env.PATH}`,
      FEEDBACK_BATCH_BACKEND_ROOT: backend.path,
      FEEDBACK_BATCH_BACKEND_REPO: 'nuvro/backend',
    }),
    home,
    /** A folder in the PATH. */
    tools,
    backend,
    gh,
    nuvro,
    openPull,
    masterSha: () => colleague.run('rev-parse', 'origin/master'),
    moveMaster: (files: Record<string, string>) => push('refs/heads/master', files),
  }
}

function buildScripts() {
  const names = scriptNames().filter(name => /^(feedback-batch|company-shape)-/.test(name))
  return build({ ...scripts(names.map(name => `scripts/${name}.ts`)), sourcemap: false, write: false })
}
