import { once } from 'node:events'
import { createWriteStream } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { BootstrapInstallResult, BootstrapTool } from '../../../types'
import type { Settings } from '../../application/settings'
import { createSingleFlights } from '../../base/async/singleFlight'
import type { AgentPathEnv } from '../../base/process/agentPathEnv'
import { IN_ENGLISH } from '../../base/process/inEnglish'
import type { RunProcessCapture } from '../../base/process/runProcessCapture'
import { isoFileStamp } from '../../base/text/timeTexts'
import { type InstallerStep, runShellForBootstrap } from './installerStep'
import { bootstrapInstallers, type Installer, type InstallScripts } from './installers'

const LONGEST_OUTPUT = 4000
/** A shell profile may take its time, or hang. */
const SEARCH_TIMEOUT_MS = 15_000

export interface InstallNeeds {
  settings: InstallScripts & Pick<Settings, 'installerStepTimeoutMs'>
  /** Each run leaves a log there. */
  logFolder: string
  agentPathEnv: AgentPathEnv
  defaultSpawnCwdAsync: () => Promise<string>
  runProcessCapture: RunProcessCapture
  installers?: Record<string, Installer>
}

export type InstallBootstrapTool = (tool: BootstrapTool) => Promise<BootstrapInstallResult>

/** Installs a coding tool, checks that it works, and keeps a log of both. */
export function createBootstrapInstall(needs: InstallNeeds): InstallBootstrapTool {
  const { settings, logFolder, agentPathEnv, defaultSpawnCwdAsync, runProcessCapture } = needs
  const installers: Record<string, Installer> = needs.installers ?? bootstrapInstallers(settings)
  const shareInstall = createSingleFlights<BootstrapInstallResult>()

  async function commandAvailableForBootstrap(name: string): Promise<boolean> {
    const search = `command -v ${name} >/dev/null 2>&1`
    return (await runProcessCapture('/bin/bash', ['-lc', search], { timeoutMs: SEARCH_TIMEOUT_MS })).ok
  }

  async function install(tool: BootstrapTool, installer: Installer): Promise<BootstrapInstallResult> {
    const { label, rollback, prerequisite, loginShell = true, script } = installer
    if (script && !(script.url && script.sha256)) {
      const error = `Nuvro can't install ${label} by itself here. Copy the step and run it in a terminal.`
      return { ok: false, tool, label, error }
    }
    if (prerequisite && !(await commandAvailableForBootstrap(prerequisite))) {
      const error = `${label} needs ${prerequisite} (Node.js), which isn't installed on this Mac. Install Claude instead, which needs no extra tools, or use Nuvro 2.5 for cloud turns.`
      return { ok: false, tool, label, code: 'missing_prerequisite', prerequisite, error }
    }

    const cwd = await defaultSpawnCwdAsync()
    const env = {
      ...agentPathEnv(),
      ...IN_ENGLISH,
      ...(script && { INSTALL_SCRIPT_URL: script.url, INSTALL_SCRIPT_SHA256: script.sha256 }),
    }
    const log = await openLog(join(logFolder, `${isoFileStamp()}-${sanitizeLogPart(tool)}.log`))
    const run = async (name: string, command: string) => {
      const timeoutMs = settings.installerStepTimeoutMs
      const options = { loginShell, cwd, env, timeoutMs, onOutput: log.write }
      const step = await runShellForBootstrap(command, options)
      log.write(`\n# ${name} exit: ${step.exitCode}\n`)
      return step
    }

    try {
      const about = { tool, label, logPath: log.path, rollback }
      log.write(`# ${label} bootstrap\n# Started ${isoNow()}\n# Install: ${installer.command}\n\n`)
      const installed = await run('Install', installer.command)
      if (!installed.ok) {
        const error =
          tool === 'codex' ? codexInstallerError(installed.output) : installError(label, installed)
        return { ok: false, ...about, error, output: installed.output.slice(-LONGEST_OUTPUT) }
      }
      log.write(`\n# Verify: ${installer.verifyCommand}\n`)
      const verified = await run('Verify', installer.verifyCommand)
      return {
        ok: verified.ok,
        ...about,
        ...(!verified.ok && { error: `${label} installed, but readiness check still failed.` }),
        output: `${installed.output}\n${verified.output}`.slice(-LONGEST_OUTPUT),
      }
    } finally {
      log.write(`# Finished ${isoNow()}\n`)
      await log.close()
    }
  }

  /** Calls during an installation share its answer. */
  return async tool => {
    const installer = Object.hasOwn(installers, tool) ? installers[tool] : undefined
    if (!installer) return { ok: false, error: 'Unknown setup tool.' }
    return shareInstall(tool, () => install(tool, installer))
  }
}

const isoNow = () => new Date().toISOString()

async function openLog(path: string) {
  await mkdir(dirname(path), { recursive: true })
  const stream = createWriteStream(path, { flags: 'a' })
  await once(stream, 'open')
  // A disk that fills up meanwhile costs the log, not the installation.
  stream.on('error', () => {})
  return {
    path,
    write: (text: string): void => void stream.write(text),
    close: () => new Promise<void>(closed => stream.end(() => closed())),
  }
}

const sanitizeLogPart = (value: string): string => value.replace(/[^\w.-]/g, '-').slice(0, 48) || 'tool'

function installError(label: string, { exitCode, timedOut }: InstallerStep): string {
  if (timedOut) return `${label} installer took too long and was stopped.`
  return `${label} installer exited ${exitCode ?? 'before launch'}.`
}

/** The first that the output matches tells the person what to do. */
const CODEX_FAILURES: [when: RegExp, error: string][] = [
  [
    /permission denied|EACCES/i,
    'Codex could not write an installation file. Check the file permissions shown in the setup log.',
  ],
  [
    /no space left on device/i,
    'There is not enough space to install Codex. Free up disk space and try again.',
  ],
  [/curl:|could not resolve host/i, 'The Codex download failed. Check your connection and try again.'],
]

const codexInstallerError = (output: string): string =>
  CODEX_FAILURES.find(([when]) => when.test(output))?.[1] ??
  'Codex installation failed. See the setup log for details.'
