/**
 * Runs the application's built-in self-tests the way an outside runner does: hidden, in a home folder that was prepared
 * for each, and judged by the one result line and the exit code alone.
 */
import { cpSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { SelfTestName } from '../../src/lib/application/startup/selfTest'
import type { Message, Project, Thread } from '../../src/types'
import { type FakeBackend, startFakeBackend } from '../fakes/backend/server'
import { signInOf } from '../fakes/backend/tokens'
import { launchForTest } from './application'
import { testedApp } from './launch'
import { temporaryFolder } from './temporaryFolder'

export interface SelfTestRow {
  name: SelfTestName
  /** Fields of the result line. `ok` also decides the right exit code. */
  result: { ok: boolean } & Record<string, unknown>
  /** As in a build with `TARQUEN_ALL_SURFACES=1`. */
  allSurfaces?: true
  /** Prepares files for the self-test. May answer a check of what the run leaves behind. */
  prepare?(place: SelfTestPlace): AfterRun | Promise<AfterRun>
}

// biome-ignore lint/suspicious/noConfusingVoidType lint/suspicious/noExplicitAny: most rows check nothing more
type AfterRun = void | ((result: any) => unknown)

/** For a run that should pass: enough on a busy machine, and a failure still prints its line before the test is ended. */
const PATIENCE_MS = 90_000

export type SelfTestPlace = ReturnType<typeof layPlace>

/** One start of the application for each row, by the story that it tells. */
export function runSelfTests(rows: Record<string, SelfTestRow>): void {
  test.each(Object.entries(rows))('%s', async (_story, { name, result, allSurfaces, prepare }) => {
    const place = layPlace()
    const { home, appPath, env } = place
    if (result.ok) env[`TARQUEN_${name}_SMOKE_TIMEOUT_MS`] = String(PATIENCE_MS)
    if (allSurfaces) switchSurfacesOn(appPath)
    const afterRun = await prepare?.(place)
    const { exited, printed } = launchForTest({
      home,
      appPath,
      env: { [`TARQUEN_${name}_SMOKE`]: '1', TARQUEN_TEST_VISIBLE: '', TARQUEN_START_VIEW: '', ...env },
    })
    const exitCode = await exited

    const prefix = `[${name.toLowerCase().replaceAll('_', '-')}-smoke] `
    const lines = printed.out.split('\n').filter(line => line.startsWith(prefix))
    expect(lines).toHaveLength(1)
    const answer = JSON.parse(lines[0]!.slice(prefix.length))
    expect(answer).toMatchObject({ ...result, elapsedMs: expect.any(Number) })
    expect(exitCode).toBe(result.ok ? 0 : 1)
    await afterRun?.(answer)
  })
}

/** A home folder with one empty project, and an application folder that no other run writes its receipts into. */
function layPlace() {
  const home = temporaryFolder()
  const project = { id: 'p1', kind: 'local', name: 'garden', path: join(home, 'garden'), addedAt: 1 } as const
  /** Add the launch's variables here. */
  const env: Record<string, string> = {}

  /** A file below the home folder: text as it is, anything else as JSON. */
  function write(file: string, content: unknown): void {
    const path = resolve(home, file)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, typeof content === 'string' ? content : JSON.stringify(content), { mode: 0o600 })
  }
  mkdirSync(project.path)
  write('.tarquen/projects.json', [project satisfies Project])

  return {
    home,
    appPath: copyOfApplication(),
    project,
    env,
    write,

    /** A chat of the project with Claude. Texts are the person's and the engine's in turn. */
    saveChat(title: string, said: (string | Partial<Message>)[], fields: Partial<Thread> = {}): void {
      const now = Date.now()
      const messages = said.map((message, index) => ({
        id: `m${index}`,
        role: index % 2 ? 'assistant' : 'user',
        createdAt: now,
        ...(typeof message === 'string' ? { text: message } : message),
      }))
      const id = `t_${title.toLowerCase().replace(/\W+/g, '_')}`
      const usual = { id, projectId: project.id, title, backend: 'claude', createdAt: now, updatedAt: now }
      const chat = { ...usual, messages, ...fields }
      write(`.tarquen/threads/${chat.projectId}/${chat.id}.json`, chat)
    },

    /** Signs a person in at the stand-in backend. */
    async signIn(who = 'ann'): Promise<FakeBackend> {
      const backend = await startFakeBackend()
      onTestFinished(backend.close)
      write('.nuvro/credentials.json', signInOf(who))
      Object.assign(env, { TARQUEN_BACKEND_URL: backend.url, TARQUEN_APP_URL: backend.url })
      return backend
    },
  }
}

function copyOfApplication(): string {
  const appPath = temporaryFolder()
  cpSync(join(testedApp, 'dist'), join(appPath, 'dist'), {
    recursive: true,
    filter: file => !file.endsWith('.map'),
  })
  for (const name of readdirSync(testedApp))
    if (name !== 'dist' && name !== 'nuvro') symlinkSync(join(testedApp, name), join(appPath, name))
  return appPath
}

function switchSurfacesOn(appPath: string): void {
  const page = join(appPath, 'dist/page/index.html')
  writeFileSync(join(dirname(page), 'allSurfaces.js'), 'globalThis.__ALL_SURFACES__ = true')
  writeFileSync(
    page,
    readFileSync(page, 'utf8').replace('<script', '<script src="allSurfaces.js"></script>$&'),
  )
}
