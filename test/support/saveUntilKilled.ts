/**
 * Kills a process again and again while it saves chats, and looks at what it left. A thousand rounds take a few minutes:
 *
 *     ROUNDS=1000 npx vitest run --project unit src/lib/threads/killed.test.ts
 */
import { once } from 'node:events'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { startBound } from './boundProcess'

const root = fileURLToPath(new URL('../..', import.meta.url))
const program = join(root, 'dist/test/savingProcess.js')

export async function buildSavingProcess(): Promise<void> {
  await build({
    absWorkingDir: root,
    entryPoints: ['test/support/savingProcess.ts'],
    outfile: program,
    bundle: true,
    packages: 'external',
    platform: 'node',
    format: 'esm',
  })
}

/** Answers the last save of each chat that the process was told of, and how many writes the end cut off. */
export async function saveUntilKilled(
  dataFolder: string,
  ids: string[],
): Promise<{ saved: Map<string, number>; cutOff: number }> {
  const child = startBound(process.execPath, [program, dataFolder, ...ids], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const saved = new Map<string, number>()
  const lines = createInterface({ input: child.stdout! }).on('line', line => {
    const [id = '', save] = line.split(' ')
    saved.set(id, Number(save))
  })
  await once(lines, 'line')
  await new Promise(resolve => setTimeout(resolve, Math.random() * 40))
  child.kill('SIGKILL')
  await once(lines, 'close')
  const left = readdirSync(join(dataFolder, 'threads/p1')).filter(name => name.includes(`.${child.pid}.`))
  return { saved, cutOff: left.length }
}
