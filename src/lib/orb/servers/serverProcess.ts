/** One `nuvro gm phone`, from its start to its link. */
import { spawn } from 'node:child_process'
import { codeOf, messageOf } from '../../base/errors'
import { tie } from '../../base/process/tiedChild'
import type { NuvroCliLaunch } from '../../productCli/cliLaunch'
import { orbServerArgs, orbServerEnv } from './loopbackShim'
import { type OrbFailure, orbFailure } from './orbFailure'
import { type OrbAddress, parseOrbLink } from './orbLink'

const KILL_AFTER_MS = 3000
const LAST_OUTPUT_MS = 150
const REMEMBERED_OUTPUT = 64 * 1024

export interface ServerStart {
  launch: NuvroCliLaunch
  env: NodeJS.ProcessEnv
  bin: string
  workspace: string
  shim: string
  timeoutMs: number
  onKey(key: string): void
  onExit(): void
}

export interface ServerProcess {
  ready: Promise<(OrbAddress & { ok: true }) | OrbFailure>
  /** Returns whether it was still running. */
  stop(): boolean
}

export const startFailure = (error: unknown): OrbFailure =>
  codeOf(error) === 'ENOENT' ? orbFailure('not_installed') : orbFailure('stopped', messageOf(error))

export function startServer({
  launch,
  env,
  bin,
  workspace,
  shim,
  timeoutMs,
  onKey,
  onExit,
}: ServerStart): ServerProcess {
  // Released rather than ended, so that missions which the orb has started go on.
  const { child, release } = tie(mark =>
    spawn(launch.command, orbServerArgs(launch, bin, shim), {
      cwd: workspace,
      env: orbServerEnv({ ...env, ...launch.env, ...mark }, shim),
      stdio: ['ignore', 'pipe', 'pipe'],
      detached: true,
    }),
  )

  function stop(): boolean {
    if (child.exitCode !== null || child.signalCode !== null || !child.kill('SIGTERM')) return false
    release()
    setTimeout(() => child.kill('SIGKILL'), KILL_AFTER_MS).unref()
    return true
  }

  const ready: ServerProcess['ready'] = new Promise(resolve => {
    let printed = ''
    let isAnswered = false
    const answer: typeof resolve = result => {
      isAnswered = true
      clearTimeout(limit)
      resolve(result)
    }
    const refuse = (failure: OrbFailure) => {
      stop()
      answer(failure)
    }
    const limit = setTimeout(() => refuse(orbFailure('timeout')), timeoutMs)

    // Read until the end, so that the server never blocks on a full pipe.
    for (const output of [child.stdout, child.stderr])
      output.setEncoding('utf8').on('data', piece => {
        if (!isAnswered && printed.length < REMEMBERED_OUTPUT) printed += piece
      })
    child.stdout.on('data', () => {
      const link = !isAnswered && parseOrbLink(printed)
      if (!link) return
      const { host, token, ...address } = link
      onKey(token)
      if (host === '127.0.0.1' || host === 'localhost') answer({ ok: true, ...address })
      else refuse({ ...orbFailure('not_local'), port: address.port })
    })

    // Removes keys, as this text goes to a page, which never gets one.
    const stopped = () => answer(orbFailure('stopped', printed.replace(/\?t=[\w-]{43}/g, '')))
    child.on('error', error => answer(startFailure(error)))
    child.on('close', stopped)
    child.on('exit', () => {
      release()
      onExit()
      // Its children may hold the pipes open, and the reason may still arrive.
      setTimeout(stopped, LAST_OUTPUT_MS).unref()
    })
  })
  return { ready, stop }
}
