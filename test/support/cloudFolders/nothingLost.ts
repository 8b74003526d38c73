/**
 * Two people edit, rename and delete in a folder and its twin while it is being synced, connections break, and the
 * syncing process is killed. A few hundred rounds take some minutes:
 *
 *     ROUNDS=300 npx vitest run --project unit src/lib/cloudFolders/engine/nothingLost.test.ts
 */
import { randomInt, randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { linkSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as pause } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { codeOf } from '../../../src/lib/base/errors'
import { startBound } from '../boundProcess'
import { pathsIn } from './trees'

const program = fileURLToPath(new URL('../../../dist/test/syncingProcess.js', import.meta.url))

export async function buildSyncingProcess(): Promise<void> {
  await build({
    entryPoints: [fileURLToPath(new URL('syncingProcess.ts', import.meta.url))],
    outfile: program,
    bundle: true,
    packages: 'external',
    platform: 'node',
    format: 'esm',
    loader: { '.py': 'text' },
  })
}

/** Calls `meanwhile` at some steps of the sync, and kills the process a moment after one of them. */
export async function syncUntilKilled(home: string, args: string[], meanwhile: () => void): Promise<void> {
  const child = startBound(process.execPath, [program, home, ...args], {
    stdio: ['ignore', 'pipe', 'inherit'],
    env: { ...process.env, TMPDIR: home },
  })
  const ended = once(child, 'exit')
  let stepsLeft = randomInt(3, 16)
  for await (const _step of createInterface({ input: child.stdout! })) {
    if (--stepsLeft === 0) break
    if (randomInt(4) === 0) setTimeout(meanwhile, randomInt(20))
  }
  await pause(randomInt(20, 250))
  child.kill('SIGKILL')
  const [, signal] = await ended
  if (signal !== 'SIGKILL') throw new Error('The syncing process ended by itself.')
}

/** Every content is unique. `wanted` has those that nobody has overwritten or deleted on purpose. */
export function createEditors(folders: string[], scratch: string) {
  const wanted = new Set<string>()
  const pick = <Item>(items: Item[]) => items[randomInt(items.length)]!
  const somePlace = () => pick(['', 'beds/', 'beds/north/'])

  /** Appears whole, and never replaces a file that the sync has just put there. */
  function write(file: string) {
    const content = randomUUID()
    writeFileSync(join(scratch, content), content)
    mkdirSync(dirname(file), { recursive: true })
    linkSync(join(scratch, content), file)
    wanted.add(content)
  }

  /** Moved out first, so that exactly its last content is given up. */
  function remove(file: string) {
    const taken = join(scratch, randomUUID())
    renameSync(file, taken)
    wanted.delete(readFileSync(taken, 'utf8'))
  }

  function move(file: string, folder: string) {
    const target = join(folder, `${somePlace()}${randomUUID()}.txt`)
    mkdirSync(dirname(target), { recursive: true })
    renameSync(file, target)
  }

  function editOnce() {
    const folder = pick(folders)
    const paths = pathsIn(folder)
    const action =
      paths.length > 0 ? pick(['create', 'create', 'edit', 'edit', 'rename', 'delete']) : 'create'
    // Few names, so that both sides often choose the same.
    if (action === 'create') return write(join(folder, `${somePlace()}${randomInt(4)}.txt`))
    const file = join(folder, pick(paths))
    if (action === 'rename') return move(file, folder)
    remove(file)
    if (action === 'edit') write(file)
  }

  function edit(times: number) {
    for (let time = 0; time < times; time++)
      try {
        editOnce()
      } catch (error) {
        // The name is taken, or the sync was quicker.
        if (!['EEXIST', 'ENOENT'].includes(codeOf(error))) throw error
      }
  }

  return { wanted, edit }
}
