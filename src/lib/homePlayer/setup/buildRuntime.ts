/**
 * Builds the private Python with `uv`. It is built in a new folder and activated by one rename, so a failed or
 * cancelled build leaves the old one working.
 */
import {
  copyFile,
  lstat,
  mkdir,
  mkdtemp,
  readdir,
  readlink,
  rename,
  rm,
  symlink,
  writeFile,
} from 'node:fs/promises'
import { basename, dirname, join, relative, resolve } from 'node:path'
import { ifMissing, messageOf } from '../../base/errors'
import type { Installation } from '../helper/launchPlans'
import type { WarmHelper } from '../helper/warmHelper'
import { HOME_RUNTIME_PYTHON } from '../identity'
import type { Readiness } from './readiness'
import { type RunStep, SetupFailure, type SetupLimits, type StepOptions } from './runStep'
import { environmentFiles, homeRuntimePaths, isExecutable, sha256OfFile } from './runtimeFolder'
import type { SetupJob } from './setupJob'

/** The first version with `--no-bin` and `--managed-python`. */
const HOME_UV_MIN = '0.8.0'
const UV_NEEDED = `Olni needs uv ${HOME_UV_MIN} or newer`
const BUILD = 'build-'

export interface RuntimeBuildNeeds {
  installation: Installation
  limits: SetupLimits
  runStep: RunStep
  readiness: Pick<Readiness, 'loadCheck' | 'forget'>
  warm: Pick<WarmHelper, 'retire' | 'retiring'>
  uvBin: string
  ensureUv?: () => Promise<string>
  now: () => number
}

export function createRuntimeBuild(needs: RuntimeBuildNeeds) {
  const { installation, limits, runStep, readiness, warm, uvBin, ensureUv, now } = needs
  const { runtimeDir, scriptPath, lockPath, env } = installation
  const paths = homeRuntimePaths(runtimeDir)

  const linkedEnvironment = async () => resolve(runtimeDir, await readlink(paths.venv))

  async function clearLeftovers(): Promise<void> {
    await mkdir(paths.venvs, { recursive: true })
    const current = await linkedEnvironment().catch(() => undefined)
    const cutOff = (await readdir(runtimeDir)).filter(
      name => name.startsWith(BUILD) || name === 'runtime.json',
    )
    const unused = (await readdir(paths.venvs))
      .map(name => join(paths.venvs, name))
      .filter(folder => folder !== current && !warm.retiring.has(folder))
    await Promise.all([...cutOff.map(name => join(runtimeDir, name)), ...unused].map(remove))
  }

  async function findUv(signal: AbortSignal): Promise<string> {
    if (!ensureUv) {
      const shipped = join(dirname(scriptPath), 'bin/uv')
      return uvBin === 'uv' && scriptPath && (await isExecutable(shipped)) ? shipped : uvBin
    }
    signal.throwIfAborted()
    // After a cancel the download goes on, for the next time.
    return new Promise((found, failed) => {
      signal.addEventListener('abort', () => failed(signal.reason))
      ensureUv().then(found, failure => failed(new SetupFailure('uv-download', messageOf(failure))))
    })
  }

  async function checkedUv(signal: AbortSignal) {
    const bin = await findUv(signal)
    const ifMissing = new SetupFailure(
      'uv-missing',
      `uv is not installed on this Mac; ${UV_NEEDED} to set up his python`,
    )
    const uv = (args: string[], env: NodeJS.ProcessEnv, options: Partial<StepOptions>) =>
      runStep({ bin, args, env }, { signal, ifMissing, ...options })
    const printed: string[] = []
    await uv(['--version'], env, { limitMs: limits.versionMs, onOutput: text => printed.push(text) })
    const version = printed.join('').trim()
    if (!uvVersionOk(version))
      throw new SetupFailure('uv-too-old', `uv ${version || 'version unknown'} is too old; ${UV_NEEDED}`)
    return uv
  }

  /** The real path of the current environment, which stays valid after the switch. */
  async function outgoingEnvironment(): Promise<string | undefined> {
    const found = await lstat(paths.venv).catch(ifMissing)
    if (!found || found.isSymbolicLink()) return found && linkedEnvironment()
    const aside = join(paths.venvs, `old-${now()}`)
    await rename(paths.venv, aside)
    return aside
  }

  async function switchTo(built: string, name: string): Promise<void> {
    const environment = join(paths.venvs, name)
    const link = `${paths.venv}.${process.pid}.tmp`
    await rename(built, environment)
    const old = await outgoingEnvironment()
    await remove(link)
    await symlink(relative(runtimeDir, environment), link)
    await rename(link, paths.venv)
    readiness.forget()
    // Deletes nothing if somebody has pointed the link elsewhere.
    if (old && dirname(old) === paths.venvs) void warm.retire(old)
  }

  return async function buildRuntime({ signal, isRefresh, advance }: SetupJob): Promise<void> {
    await clearLeftovers()
    const uv = await checkedUv(signal)
    const buildDir = await mkdtemp(join(runtimeDir, BUILD))
    try {
      const steps = homeRuntimeSteps(runtimeDir, lockPath, buildDir)
      for (const [index, { args, limit }] of steps.entries()) {
        advance({ step: index + 1, steps: steps.length })
        await uv(args, homeRuntimeEnv(runtimeDir, env, buildDir), { limitMs: limits[limit] })
      }
      const built = join(buildDir, 'venv')
      const { lockCopy, marker } = environmentFiles(built)
      await copyFile(lockPath, lockCopy)
      const pins = { lock: await sha256OfFile(lockCopy), python: HOME_RUNTIME_PYTHON }
      await writeFile(marker, `${JSON.stringify(pins)}\n`)
      if (isRefresh) {
        advance({ stage: 'checking' })
        await readiness.loadCheck(signal, built)
      }
      signal.throwIfAborted()
      await switchTo(built, `v-${basename(buildDir).slice(BUILD.length)}`)
    } finally {
      await remove(buildDir)
    }
  }
}

export function uvVersionOk(text: string): boolean {
  const version = /uv (\d+\.\d+\.\d+)/.exec(text)?.[1]
  return version !== undefined && version.localeCompare(HOME_UV_MIN, 'en', { numeric: true }) >= 0
}

/** Exact versions, only from wheels, with every hash checked, and nothing shared with the rest of the Mac. */
function homeRuntimeSteps(runtimeDir: string, lockPath: string, buildDir: string) {
  const { pythonInstall } = homeRuntimePaths(runtimeDir)
  const venv = join(buildDir, 'venv')
  // biome-ignore format: one command a line
  return [
    { limit: 'pythonMs' as const, args: ['python', 'install', HOME_RUNTIME_PYTHON, '--install-dir', pythonInstall, '--no-bin', '--no-config'] },
    { limit: 'venvMs' as const, args: ['venv', '--python', HOME_RUNTIME_PYTHON, '--managed-python', '--no-python-downloads', '--no-config', venv] },
    { limit: 'pipMs' as const, args: ['pip', 'install', '--python', environmentFiles(venv).python, '--require-hashes', '--only-binary', ':all:', '--link-mode', 'copy', '--no-config', '-r', lockPath] },
  ]
}

const homeRuntimeEnv = (
  runtimeDir: string,
  { UV_OFFLINE, VIRTUAL_ENV, ...env }: NodeJS.ProcessEnv,
  buildDir: string,
): NodeJS.ProcessEnv => ({
  ...env,
  UV_CACHE_DIR: join(buildDir, 'cache'),
  UV_PYTHON_INSTALL_DIR: homeRuntimePaths(runtimeDir).pythonInstall,
})

const remove = (path: string) => rm(path, { recursive: true, force: true })
