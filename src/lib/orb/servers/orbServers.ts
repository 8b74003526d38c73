/**
 * One orb server for each workspace: the person's own if it already runs, else one of ours. Servers belong to
 * workspaces, not to windows, and only ours are ever stopped.
 */
import { resolve } from 'node:path'
import type { Machine } from '../../base/machine'
import { answeringPort, findRunning, type SavedKey, TOOL_PORTS } from './findRunning'
import { writeLoopbackShim } from './loopbackShim'
import { type OrbFailure, orbFailure, START_TIMEOUT_MS } from './orbFailure'
import { type OrbAddress, orbAddress } from './orbLink'
import { type OrbTool, pickCli } from './pickCli'
import { type ServerProcess, startFailure, startServer } from './serverProcess'

export type OrbServerResult = (OrbAddress & { ok: true; reused: boolean; external?: true }) | OrbFailure

export interface OrbServersNeeds extends OrbTool {
  machine: Machine
  /** Asked first, as the server puts the workspace's team to work. */
  mayStartTeam: (workspace: string) => Promise<boolean>
  /** The folder for the loopback add-on. */
  stateDir: string
  /** The tool's saved links. Without them no running server is adopted. */
  linksFile?: string
  probePorts?: readonly number[]
  startTimeoutMs?: number
}

interface Entry {
  ready: Promise<OrbServerResult>
  /** Set once the server is ready. */
  running?: OrbServerResult & { ok: true }
  child?: ServerProcess
  /** Only for an adopted server. */
  saved?: SavedKey
}

export type OrbServers = ReturnType<typeof createOrbServers>

export function createOrbServers(needs: OrbServersNeeds) {
  const { machine, stateDir, linksFile, probePorts = TOOL_PORTS, startTimeoutMs = START_TIMEOUT_MS } = needs
  const entries = new Map<string, Entry>()
  const seenKeys = new Set<string>()
  let stops = 0

  /** Never rejects. */
  async function ensure(workspaceRoot: string): Promise<OrbServerResult> {
    const workspace = resolve(workspaceRoot)
    const entry = entries.get(workspace)
    if (!entry) return begin(workspace)
    const { running, saved } = entry
    if (!running) return entry.ready
    const stopsBefore = stops
    if (!saved || (await answeringPort([running.port], saved, machine))) return { ...running, reused: true }
    if (stops !== stopsBefore) return orbFailure('stopped')
    drop(workspace, entry)
    return ensure(workspace)
  }

  function begin(workspace: string): Promise<OrbServerResult> {
    const entry = {} as Entry
    entries.set(workspace, entry)
    entry.ready = adoptOrStart(workspace, entry)
      .catch(startFailure)
      .then(result => {
        if (result.ok) entry.running = result
        else drop(workspace, entry)
        return result
      })
    return entry.ready
  }

  async function adoptOrStart(workspace: string, entry: Entry): Promise<OrbServerResult> {
    const stopsBefore = stops
    const found = linksFile && (await findRunning(workspace, linksFile, probePorts, machine))
    if (found) {
      entry.saved = found.saved
      seenKeys.add(found.saved.token)
      return { ok: true, ...orbAddress(found.port, found.saved.token), reused: true, external: true }
    }
    if (!(await needs.mayStartTeam(workspace))) return orbFailure('not_trusted')
    if (stops !== stopsBefore) return orbFailure('stopped')
    const bin = await pickCli(needs, workspace)
    if (typeof bin !== 'string') return bin
    // Doesn't ask for a new link, so that the one on the person's phone keeps working.
    const launch = await needs.launch(bin, ['gm', 'phone', '--workspace', workspace], workspace)
    const shim = await writeLoopbackShim(stateDir)
    if (stops !== stopsBefore) return orbFailure('stopped')
    entry.child = startServer({
      launch,
      env: needs.env(),
      bin,
      workspace,
      shim,
      timeoutMs: startTimeoutMs,
      onKey: key => seenKeys.add(key),
      onExit: () => drop(workspace, entry),
    })
    const started = await entry.child.ready
    return started.ok ? { ...started, reused: false } : started
  }

  /** Does nothing if the workspace has a new server already. */
  function drop(workspace: string, entry: Entry): void {
    if (entries.get(workspace) === entry) entries.delete(workspace)
  }

  return {
    ensure,

    /** Returns how many processes were told to end. Pending starts launch nothing. */
    stopAll(): number {
      stops += 1
      const stopped = [...entries.values()].filter(({ child }) => child?.stop())
      entries.clear()
      return stopped.length
    },

    /** All keys since the launch, also of servers that have ended. */
    keys: (): string[] => [...seenKeys],
  }
}
