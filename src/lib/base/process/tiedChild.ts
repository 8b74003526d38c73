/**
 * The way to start a program that works for us: it can't outlive this process, not even when this one is killed, and
 * nothing that it starts outlives it. A second process sees to that (`keeper.js`). There is one of it for all children,
 * started with the first.
 */
import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import type { Socket } from 'node:net'
import { fileURLToPath } from 'node:url'
import type { KeeperOrder } from './keeper.js'
import { readLines } from './readLines'
import { sendSignal } from './sendSignal'

export interface TieOptions {
  /** How long it and its programs get between being asked to end and being killed. */
  graceMs?: number
}

export interface Tied<Child> {
  child: Child
  /** Ends it with all that it has started, and settles when they have gone. Never fails; may be called again. */
  end(): Promise<void>
  /**
   * For a child that has just been told to end: it has its grace, also when this process has gone, to end what it has
   * started itself and to write down how it went. Then all of it is ended.
   */
  letFinish(): void
  /** Lets what it has started live on, unless that is being ended already. */
  release(): void
}

/** As `spawn`, and throws what that throws. */
export function spawnTied(
  command: string,
  args: readonly string[],
  { graceMs, env = process.env, ...options }: Omit<SpawnOptions, 'detached'> & TieOptions = {},
): Tied<ChildProcess> {
  const tied = tie(mark => spawn(command, args, { ...options, env: { ...env, ...mark }, detached: true }), {
    graceMs,
  })
  tied.child.once('exit', tied.end)
  return tied
}

/**
 * For a child that a library starts, such as a terminal's shell. `start` adds the mark to its environment and gives it
 * a session of its own; when the child has exited, call `end` or `release`.
 */
export function tie<Child extends { readonly pid?: number }>(
  start: (mark: Record<string, string>) => Child,
  { graceMs = 3000 }: TieOptions = {},
): Tied<Child> {
  const mark = newMark()
  // Keeper first: the child must not be without it for a moment.
  ensureKeeper()
  // A kill may come before we have learnt the child's id. The keeper then finds it by its mark.
  send({ order: 'keep', mark, graceMs })
  const untie = () => void send({ order: 'release', mark, graceMs })
  let child: Child
  try {
    child = start({ [mark]: '1' })
  } catch (error) {
    untie()
    throw error
  }
  if (!child.pid) {
    untie()
    return { child, end: async () => {}, letFinish() {}, release() {} }
  }

  const family: Family = { leader: child.pid, mark, graceMs, isUntied: false, isTold: false }
  families.set(mark, family)
  tellKeeper(family)
  return {
    child,
    end: () => endFamily(family),
    letFinish() {
      if (family.ended) return
      family.isUntied = family.isTold = true
      void endFamily(family)
    },
    release() {
      if (family.ended) return
      family.ended = Promise.resolve()
      families.delete(mark)
      untie()
    },
  }
}

/** As `end`, for a process that isn't tied: an earlier launch may have started it, and its grace outlasts a quit. */
export function endUntied(leader: number, { graceMs = 3000 }: TieOptions = {}): Promise<void> {
  const family: Family = { leader, mark: newMark(), graceMs, isUntied: true, isTold: false }
  families.set(family.mark, family)
  return endFamily(family)
}

/** Before a quit: settles when every tied process that was told to end has gone. */
export async function tiedChildrenEnded(): Promise<void> {
  await Promise.all([...families.values()].map(({ ended, isUntied }) => !isUntied && ended))
}

/** Starts the keeper unless it runs, and answers its id. After a kill of this process, it is the last to go. */
export function ensureKeeper(): number | undefined {
  keeper ??= startKeeper()
  waitOnlyForEnds()
  return keeper.pid
}

interface Family extends Required<Omit<KeeperOrder, 'order'>> {
  /** Both are there once it is to end. */
  ended?: Promise<void>
  settle?: () => void
}

/** By their marks. */
const families = new Map<string, Family>()
let keeper: ChildProcess | undefined

/** A name of its own, so that a family within a family carries both marks. */
const newMark = () => `NUVRO_FAMILY_${randomBytes(8).toString('hex').toUpperCase()}`

function endFamily(family: Family): Promise<void> {
  if (!family.ended) {
    family.ended = new Promise(resolve => {
      family.settle = resolve
    })
    tellKeeper(family)
  }
  return family.ended
}

function startKeeper(): ChildProcess {
  const started = spawn(process.execPath, [fileURLToPath(new URL('keeper.js', import.meta.url))], {
    cwd: '/',
    env: { PATH: `${process.env.PATH}:/bin:/usr/bin` },
    detached: true,
    stdio: ['pipe', 'pipe', 'ignore'],
  })
  started.unref()
  // `exit` reports it.
  started.stdin?.on('error', () => {})
  if (started.stdout) readLines(started.stdout, forget)
  started.on('error', () => loseKeeper({ wasKilled: false }))
  started.on('exit', (_code, signal) => loseKeeper({ wasKilled: signal !== null }))
  return started
}

function tellKeeper({ ended, settle: _, ...family }: Family): void {
  if (!keeper) {
    keeper = startKeeper()
    for (const family of families.values()) tellKeeper(family)
    return
  }
  send({ order: ended ? 'end' : 'keep', ...family })
  waitOnlyForEnds()
}

const send = (order: KeeperOrder) => keeper?.stdin?.write(`${JSON.stringify(order)}\n`)

/** A killed keeper is replaced at once; one that can't run, with the next order. */
function loseKeeper({ wasKilled }: { wasKilled: boolean }): void {
  keeper = undefined
  for (const family of families.values()) {
    if (wasKilled) tellKeeper(family)
    else if (family.ended) {
      sendSignal(-family.leader, 'SIGKILL')
      forget(family.mark)
    }
  }
}

function forget(mark: string): void {
  families.get(mark)?.settle?.()
  families.delete(mark)
  waitOnlyForEnds()
}

/** The keeper keeps this process alive only while somebody waits for its answer. */
function waitOnlyForEnds(): void {
  const answers = keeper?.stdout as Socket | undefined
  if ([...families.values()].some(({ ended }) => ended)) answers?.ref()
  else answers?.unref()
}
