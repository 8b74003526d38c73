/** Which copy of the command-line tool serves the orb: the newest one that has this command. */
import { spawn } from 'node:child_process'
import { realpath, stat } from 'node:fs/promises'
import { delimiter, dirname, join, sep } from 'node:path'
import { codeOf } from '../../base/errors'
import { readTextOrEmpty } from '../../base/files/fileProbes'
import { recordOf, textOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import type { NuvroCliLaunch } from '../../productCli/cliLaunch'
import { type OrbFailure, orbFailure } from './orbFailure'

export interface OrbTool {
  /** Commands or paths, the preferred first. */
  bins(): string[]
  launch(bin: string, args: string[], folder: string): Promise<NuvroCliLaunch>
  env(): NodeJS.ProcessEnv
}

const PROBE_TIMEOUT_MS = 10_000

export async function pickCli(tool: OrbTool, workspace: string): Promise<string | OrbFailure> {
  const bins = [...new Set(tool.bins().filter(Boolean))]
  const helps = await Promise.all(bins.map(bin => helpOf(tool, bin, workspace)))
  let best: { bin: string; version: string | null } | undefined
  for (const bin of bins.filter((_, at) => helps[at]?.includes('nuvro gm phone'))) {
    const version = await installedNuvroVersion(bin, tool.env().PATH)
    if (!best || (best.version && version && compareVersions(version, best.version) > 0))
      best = { bin, version }
  }
  return best?.bin ?? orbFailure(helps.some(help => help !== null) ? 'too_old' : 'not_installed')
}

/** Read from the manifest at or just above the tool's entry. Starts nothing. */
export async function installedNuvroVersion(bin: string, path = ''): Promise<string | null> {
  const file = bin.includes(sep) ? bin : await onPath(bin, path)
  let folder = file && (await realpath(file).catch(() => null))
  for (let step = 0; folder && step < 3; step++) {
    folder = dirname(folder)
    const manifest = jsonOf(await readTextOrEmpty(join(folder, 'package.json')))
    if (!manifest) continue
    const { name, version } = recordOf(manifest)
    return name === 'nuvro' && /^\d+\.\d+\.\d+/.test(textOf(version)) ? textOf(version) : null
  }
  return null
}

export function compareVersions(one: string, other: string): number {
  const part = (version: string, at: number) => Number.parseInt(version.split('.')[at] ?? '', 10) || 0
  return [0, 1, 2].map(at => Math.sign(part(one, at) - part(other, at))).find(Boolean) ?? 0
}

/** Null if this copy can't be run. After a timeout, the output so far counts. */
async function helpOf(tool: OrbTool, bin: string, cwd: string): Promise<string | null> {
  const { command, args, env } = await tool.launch(bin, ['gm', '--help'], cwd)
  return new Promise(resolve => {
    const child = spawn(command, args, {
      cwd,
      env: { ...tool.env(), ...env },
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    let printed = ''
    const settle = (help: string | null) => {
      clearTimeout(limit)
      resolve(help)
    }
    const limit = setTimeout(() => {
      child.kill('SIGKILL')
      settle(printed)
    }, PROBE_TIMEOUT_MS)
    for (const output of [child.stdout, child.stderr])
      output.on('data', piece => {
        printed += piece
      })
    child.on('error', error => settle(['ENOENT', 'EACCES'].includes(codeOf(error) ?? '') ? null : printed))
    child.on('close', () => settle(printed))
  })
}

async function onPath(name: string, path: string): Promise<string | null> {
  for (const folder of path.split(delimiter).filter(Boolean))
    if ((await stat(join(folder, name)).catch(() => null))?.isFile()) return join(folder, name)
  return null
}
