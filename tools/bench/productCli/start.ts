import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createFileQueue } from '../../../src/lib/base/files/fileQueue'
import { createGit } from '../../../src/lib/base/process/git'
import { createNuvroCli } from '../../../src/lib/productCli/nuvroCli'
import { createFolderTrust } from '../../../src/lib/security/folderTrust/folderTrust'
import type { Measure } from '../measurement'
import { withHome } from '../running'

const fileCount = 5000
const rounds = 15

/** What the questions about a repository add to a tool that does nothing. */
export const measure: Measure = () =>
  withHome(async home => {
    const env = { PATH: process.env.PATH, HOME: home, NUVRO_CLI_BIN: join(home, 'nuvro.js') }
    writeFileSync(env.NUVRO_CLI_BIN, '')
    const [strange, trusted] = ['clone', 'garden'].map(name => repository(join(home, name), env))
    const folderTrust = createFolderTrust({
      home,
      ...createFileQueue(),
      git: createGit(() => env),
      dialog: { showMessageBox: async () => ({ response: 1 }) },
      windows: () => [],
      switchAllOff: async () => {},
    })
    await folderTrust.trust(trusted!)
    const tool = createNuvroCli({
      ...{ home, env, folderTrust, settings: { nuvroCliCheckout: '' }, appFolder: home },
      findNodeBinaryAsync: async () => process.execPath,
    })

    async function timeIn(cwd: string, args: string[]): Promise<number> {
      const started = performance.now()
      const { ok, error } = await tool.spawnNuvroCliAsync(args, { cwd, timeoutMs: 60_000 })
      if (!ok) throw new Error(error)
      return performance.now() - started
    }

    const measured = [
      { what: 'that reads', args: ['task', 'list'] },
      { what: 'that starts engines', args: ['mission', 'start'] },
    ].map(command => ({ ...command, runs: [] as number[], bare: [] as number[] }))
    for (let round = 0; round < rounds; round++)
      for (const { args, runs, bare } of measured) {
        runs.push(await timeIn(strange!, args))
        bare.push(await timeIn(trusted!, args))
      }
    return measured.map(({ what, runs, bare }) => ({
      name: `A command of the tool ${what}, in a repository of 5,000 files that nobody trusts`,
      unit: 'ms',
      runs,
      bare: { name: 'a trusted one', runs: bare },
      aim: 1.5,
      unnoticed: 50,
    }))
  })

function repository(folder: string, env: NodeJS.ProcessEnv): string {
  for (let file = 0; file < fileCount; file++) {
    mkdirSync(join(folder, `src/${file % 100}`), { recursive: true })
    writeFileSync(join(folder, `src/${file % 100}/${file}.ts`), '')
  }
  execFileSync('sh', ['-c', 'git init -q && git add -A'], { cwd: folder, env })
  return folder
}
