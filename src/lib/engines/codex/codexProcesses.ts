/**
 * The Codex app servers. Each serves one chat under one account and stays for the chat's next message, until nothing has
 * come for a while. One that is replaced while its helpers are at work stays until they are done.
 */
import { isDeepStrictEqual } from 'node:util'
import type { CodexAccountProfile } from '../../../types'
import type { RequestRegistry } from '../../application/requests/requestRegistry'
import { LONGEST_TIMER_MS } from '../../base/durations'
import type { JsonRpc, RpcMessage } from '../../base/process/jsonRpc'
import { createJsonRpc } from '../../base/process/jsonRpc'
import type { TurnAddress } from '../../chat/turnReply'
import type { EngineAccounts } from '../engineAccounts'
import type { EngineProgram, EnginePrograms } from '../engineProgram'
import type { EngineSearch } from '../findEngine'
import type { EngineNeighbours, McpServer } from '../neighbours'
import { type ApprovalsNeeds, type CodexApprovals, createCodexApprovals } from './approvals'
import { appServerArguments, type CodexSettings } from './codexSettings'
import { interrupt } from './codexStops'
import { AT_REST, type CodexTurn, type CodexTurns, type CodexWork } from './codexTurns'
import { type CodexNotice, type CodexThread, initializeParams } from './protocol'

const IDLE_TTL_MS = 120_000
const HELPER_READ_TIMEOUT_MS = 5000

export interface CodexProcess {
  /** Its place among the processes. */
  key: string
  readonly settings: CodexSettings
  readonly program: EngineProgram
  /** It can work in the browser beside the chat. */
  readonly hasBrowserTools: boolean
  readonly rpc: JsonRpc
  readonly approvals: CodexApprovals
  /** What it does for its chat. Only `codexTurns.ts` changes it. */
  work: CodexWork
  /** Its latest turn, which runs or is over: a goal goes on after it. */
  latestTurn?: CodexTurn
  /** Codex's own name for the chat. */
  codexThreadId?: string
  /** What Codex has begun and not ended, with the turn that was told of it. */
  readonly openSteps: Map<string, CodexTurn>
  /** What Codex can do in its folder. */
  skills?: string[]
  /** Helpers at work, by their Codex threads. */
  readonly activeHelperIds: Set<string>
  idleTimer?: NodeJS.Timeout
  /** Lets it wait for the next turn, and end when none comes. */
  rest(): void
}

export interface CodexProcessesNeeds {
  env: NodeJS.ProcessEnv
  programs: Pick<EnginePrograms, 'start' | 'programsLeftOut'>
  requests: Pick<RequestRegistry, 'stopWitnesses'>
  search: Pick<EngineSearch, 'findCodexBinaryAsync'>
  accounts: Pick<EngineAccounts<CodexAccountProfile>, 'accountEnv'>
  neighbours: Pick<EngineNeighbours, 'browser'>
  turns: CodexTurns
  publishApproval: ApprovalsNeeds['publish']
  /** Hears what a process tells without being asked. */
  hear: (process: CodexProcess, method: string, notice: CodexNotice) => void
}

interface Launch {
  key: string
  profile: CodexAccountProfile
  settings: CodexSettings
  command: string
  toolServers: McpServer[]
}

export function createCodexProcesses(needs: CodexProcessesNeeds) {
  const { env, programs, search, accounts, neighbours, turns, publishApproval, hear } = needs
  const idleTtlMs = codexIdleTtl(env.TARQUEN_CODEX_IDLE_TTL_MS)
  const codexProcesses = new Map<string, CodexProcess>()
  /** By key, the end of the process that was stopped last: until then Codex lets no other one write to its thread. */
  const lastEnds = new Map<string, Promise<unknown>>()

  async function prepareLaunch(
    threadId: string,
    folder: string,
  ): Promise<Pick<Launch, 'command' | 'toolServers'>> {
    const [command, toolServers] = await Promise.all([
      search.findCodexBinaryAsync(),
      // Without the browser beside the chat Codex still does the rest.
      neighbours.browser.agentBrowserMcpServers({ threadId, folder, engine: 'codex' }).catch(() => []),
    ])
    return { command, toolServers }
  }

  function spawnCodex({ key, profile, settings, command, toolServers }: Launch): CodexProcess {
    const program = programs.start(command, appServerArguments(settings, toolServers), {
      cwd: settings.cwd,
      env: accounts.accountEnv(profile),
      input: 'open',
      onMessage: message => take(process, message as RpcMessage),
    })
    const process: CodexProcess = {
      key,
      settings,
      program,
      hasBrowserTools: toolServers.length > 0,
      rpc: createJsonRpc(program.write, { label: 'codex' }),
      approvals: createCodexApprovals({
        cwd: settings.cwd,
        turnOf: threadId => (threadId && threadId === process.codexThreadId ? askedFor(process) : null),
        // A process that has gone waits for no answer.
        write: answer => program.write(answer).catch(() => {}),
        publish: publishApproval,
      }),
      work: AT_REST,
      openSteps: new Map(),
      activeHelperIds: new Set(),
      rest: () => scheduleCodexIdleStop(process),
    }
    codexProcesses.set(key, process)
    watchEnd(process)
    return process
  }

  function take(process: CodexProcess, message: RpcMessage): void {
    try {
      const isTaken = process.approvals.receive(message) || process.rpc.take(message)
      if (!isTaken && message.method) hear(process, message.method, message.params ?? {})
    } catch {
      // A newer Codex may say things in a shape that nobody here expects. The turn goes on.
    }
  }

  /** The process ended or didn't start. */
  async function watchEnd(process: CodexProcess): Promise<void> {
    const { program, approvals, rpc } = process
    const [error, facts] = await program.exit.then(
      exitCode => [new Error(program.complaint() || `codex exited ${exitCode}`), { exitCode }] as const,
      (startError: Error) => [startError, {}] as const,
    )
    approvals.cancelAll({ tellServer: false })
    if (process.work.turn) turns.fail(process.work.turn, error, facts)
    rpc.fail(error)
    forget(process)
  }

  function forget(process: CodexProcess): void {
    clearTimeout(process.idleTimer)
    if (codexProcesses.get(process.key) === process) codexProcesses.delete(process.key)
    turns.forget(process)
  }

  function stopCodex(process: CodexProcess): void {
    process.approvals.cancelAll()
    process.program.destroy()
    lastEnds.set(process.key, Promise.allSettled([process.program.exit]))
    for (const witness of needs.requests.stopWitnesses) witness(process.program)
    forget(process)
  }

  /** For a process that is replaced, also in the chat's goal, while its helpers are still at work. */
  function setAside(process: CodexProcess): void {
    interrupt(process)
    forget(process)
    turns.lose(process)
    process.key += `:helpers:${process.program.pid}`
    codexProcesses.set(process.key, process)
    process.rest()
  }

  function scheduleCodexIdleStop(process: CodexProcess): void {
    clearTimeout(process.idleTimer)
    if (idleTtlMs > 0) process.idleTimer = setTimeout(stopWhenIdle, idleTtlMs, process).unref()
  }

  async function stopWhenIdle(process: CodexProcess): Promise<void> {
    const isIdle = () => codexProcesses.get(process.key) === process && !process.work.turn
    if (isIdle() && !process.rpc.isWaiting()) await forgetIdleHelpers(process)
    // A turn may have begun meanwhile; its end comes back here.
    if (!isIdle()) return
    const { step, codexTurnId } = process.work
    const isPursuing = step === 'pursuing' && codexTurnId !== undefined
    if (isPursuing || process.rpc.isWaiting() || process.activeHelperIds.size > 0) process.rest()
    else stopCodex(process)
  }

  return {
    codexProcesses: codexProcesses as ReadonlyMap<string, CodexProcess>,
    stopCodex,

    /** The application ends, or the person's account has changed. */
    stopAllCodex: () => [...codexProcesses.values()].forEach(stopCodex),

    /**
     * Makes the chat's process the turn's own, so that a stop of the turn reaches it; a new one where the chat has none
     * with these settings. Null when the process works on another turn.
     */
    async claim(turn: CodexTurn, profile: CodexAccountProfile, settings: CodexSettings) {
      const key = `${profile.id}:${turn.reply.threadId}`
      const suits = (process?: CodexProcess) =>
        process?.work.step !== 'lost' && isDeepStrictEqual(process?.settings, settings)
      const before = codexProcesses.get(key)
      const launch =
        before?.work.turn || suits(before)
          ? null
          : await turns.during(turn, prepareLaunch(turn.reply.threadId, settings.cwd))

      // From here to the claim nothing waits, so no other turn can come between.
      const standing = codexProcesses.get(key)
      if (standing?.work.turn) return null
      if (standing && !suits(standing)) {
        const hasHelpers = standing.activeHelperIds.size > 0
        if (hasHelpers && standing.work.step !== 'lost') setAside(standing)
        else stopCodex(standing)
      }
      const process = codexProcesses.get(key) ?? spawnCodex({ key, profile, settings, ...launch! })
      clearTimeout(process.idleTimer)
      turns.claim(turn, process)
      if (process !== standing) {
        await turns.during(turn, process.rpc.request('initialize', initializeParams('nuvro-desktop')))
        await turns.during(turn, Promise.resolve(lastEnds.get(key)))
      }
      return process
    },
  }
}

/** A goal is pursued for the reply that began it, so Codex's questions go to that reply's window. */
function askedFor({ work, latestTurn }: CodexProcess): TurnAddress | null {
  const turn = work.step === 'pursuing' ? latestTurn : work.turn
  return turn && !turn.reply.page.isDestroyed() ? turn.reply : null
}

async function forgetIdleHelpers({ rpc, activeHelperIds }: CodexProcess): Promise<void> {
  const look = async (threadId: string) => {
    const { thread } = await rpc.request<{ thread?: CodexThread }>(
      'thread/read',
      { threadId, includeTurns: false },
      HELPER_READ_TIMEOUT_MS,
    )
    // `notLoaded`: Codex has closed the helper.
    const isIdle = ['idle', 'systemError', 'notLoaded'].includes(thread?.status?.type ?? '')
    if (isIdle) activeHelperIds.delete(threadId)
  }
  // A helper that can't be looked at counts as working.
  await Promise.allSettled([...activeHelperIds].map(look))
}

/** 0 leaves every process running. */
function codexIdleTtl(setting: string | undefined): number {
  const milliseconds = Number(setting ?? Number.NaN)
  return milliseconds >= 0 ? Math.min(milliseconds, LONGEST_TIMER_MS) : IDLE_TTL_MS
}
