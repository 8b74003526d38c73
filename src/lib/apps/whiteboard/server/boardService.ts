/**
 * Makes sure that exactly one trusted board server serves the library: our own child process, or a verified running
 * one.
 */
import type { ChildProcess } from 'node:child_process'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { singleFlight } from '../../../base/async/singleFlight'
import { codeOf } from '../../../base/errors'
import type { Machine } from '../../../base/machine'
import { isPidAlive } from '../../../base/process/processIdentity'
import { spawnTied, type Tied } from '../../../base/process/tiedChild'
import { checkLibrary, type PingAnswer, ping } from './askServer'
import { type BoardFiles, readBoardFiles } from './boardFiles'
import { verifyBorrowedServer } from './verifyBorrowedServer'

const START = { tries: 80, pauseMs: 60 }
/** After this time, a borrowed server is verified again before reading. */
const PROOF_HOLDS_MS = 3000
/** The server finishes its writes before it exits. */
const LAST_WRITES_MS = 15_000

export interface BoardServiceNeeds {
  resourceDir: string
  home: string
  port: number
  machine: Machine
  env: NodeJS.ProcessEnv
  interpreter?: string
}

export function createBoardService(needs: BoardServiceNeeds) {
  const { resourceDir, home, port, machine, env } = needs
  // Prefers the PATH's: the system's on a Mac may only offer to install Apple's developer tools.
  const { interpreter = machine.program('python3') } = needs
  const library = join(home, 'Whiteboard')
  const standalonePath = join(home, 'Applications/Whiteboard.app/Contents/Resources/server.py')
  let known: BoardFiles | undefined
  let service: { pid: number; checkedAt: number } | undefined
  let owned: Tied<ChildProcess> | undefined
  let isClosed = false

  const files = async () => (known ??= await readBoardFiles(resourceDir))

  function refuseWhenClosed(): void {
    if (isClosed) throw new Error('Nuvro is closing.')
  }

  /** Returns the server's process id. */
  async function ensureService(writing = false): Promise<number> {
    refuseWhenClosed()
    if (!service) return acquire()
    const { pid, checkedAt } = service
    if (pid === owned?.child.pid) return pid
    if (writing || performance.now() - checkedAt >= PROOF_HOLDS_MS) return acquire()
    if (isPidAlive(pid)) return pid
    service = undefined
    return acquire()
  }

  const acquire = singleFlight(async () => {
    try {
      const { wrapperPath } = await files()
      const answer = await ping(port)
      refuseWhenClosed()
      const pid = await (answer ? check(answer) : start(wrapperPath))
      refuseWhenClosed()
      service = { pid, checkedAt: performance.now() }
      return pid
    } catch (error) {
      service = undefined
      throw error
    }
  })

  async function check(answer: PingAnswer): Promise<number> {
    const ours = await files()
    if (answer.pid !== owned?.child.pid || answer.version !== ours.version) {
      await verifyBorrowedServer(answer, { port, files: ours, standalonePath, machine })
      if (answer.pid !== service?.pid) await checkLibrary(port, library)
    }
    return answer.pid
  }

  async function start(wrapperPath: string): Promise<number> {
    const tied = spawnTied(interpreter, [wrapperPath], {
      env: {
        ...env,
        HOME: home,
        WHITEBOARD_DIR: library,
        WHITEBOARD_PORT: String(port),
        PYTHONDONTWRITEBYTECODE: '1',
      },
      stdio: 'ignore',
      windowsHide: true,
      graceMs: LAST_WRITES_MS,
    })
    owned = tied
    let startError: unknown
    function forget(): void {
      if (owned === tied) owned = undefined
      if (service?.pid === tied.child.pid) service = undefined
    }
    tied.child.unref()
    tied.child.once('exit', forget).on('error', error => {
      startError = error
      forget()
    })

    try {
      for (let tries = 0; tries < START.tries; tries++) {
        refuseWhenClosed()
        // A standalone board that started at the same moment may have taken the port.
        const answer = await ping(port)
        if (answer) return await check(answer)
        if (codeOf(startError) === 'ENOENT') throw new Error('Install Python 3 to open the local Whiteboard.')
        if (owned !== tied) break
        await pause(START.pauseMs)
      }
      throw new Error('Whiteboard could not start. Check that Python 3 is available and reopen it.')
    } catch (error) {
      void tied.end()
      forget()
      throw error
    }
  }

  return {
    library,
    files,
    ensureService,
    refuseWhenClosed,
    /** Settles when our own child has ended. Leaves a borrowed server running. */
    async close(): Promise<void> {
      isClosed = true
      service = undefined
      await owned?.end()
    },
  }
}
