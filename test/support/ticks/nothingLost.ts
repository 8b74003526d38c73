/**
 * Many ticks of one member start at once, and some are killed at any moment. A hundred rounds take a few minutes:
 *
 *     ROUNDS=100 npx vitest run --project unit src/lib/memberRuns/tick/nothingLost.test.ts
 */
import { randomInt } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { EXECUTE, type ticksAtWork } from './ticksAtWork'

/** Start times must be recognised across zones. */
const TIME_ZONES = ['UTC', 'Asia/Tokyo', 'America/Lima', 'Asia/Kolkata']

/** The engine notes its start, and a lease that isn't its living tick's; it adds one file and commits everything. */
const ENGINE = `
  holds() {
    grep -Eq "\\"pid\\": ?$PPID[^0-9]" "$HOME/garden/.nuvro/state/member-loops/ada.lock.json" ||
      [ -e "$HOME/killed.$TICK" ] || echo "$TICK" >> "$HOME/intruders"
  }
  echo "$TICK" >> "$HOME/started"
  holds
  touch "$TICK.md" && echo "$TICK.md" >> "$HOME/written"
  git add -A && git commit -qm "$TICK"
  holds`

export async function raceTicks(
  { home, engine, start }: Awaited<ReturnType<typeof ticksAtWork>>,
  rounds: number,
) {
  const killed: string[] = []
  const ended: { name: string; status: string; reason: string }[] = []
  engine(ENGINE)
  writeFileSync(join(home, 'intruders'), '')

  async function tick(name: string, TZ: string, killAfterMs?: number) {
    const run = start(['ada', '--json', '--no-prime', ...EXECUTE], { TICK: name, TZ })
    const isKilled =
      killAfterMs !== undefined && (await Promise.race([pause(killAfterMs, true), run.ended])) === true
    if (isKilled) {
      writeFileSync(join(home, `killed.${name}`), '')
      run.child.kill('SIGKILL')
      killed.push(name)
    }
    const { status, reason, stderr } = await run.ended
    if (!isKilled) ended.push({ name, status, reason: reason ?? stderr })
    return status
  }

  const began = Date.now()
  await tick('first', 'UTC')
  const lengthMs = Date.now() - began
  for (let round = 0; round < rounds; round++)
    await Promise.all(
      TIME_ZONES.map(async (zone, index) => {
        await pause(randomInt(lengthMs))
        await tick(`${round}-${index}`, zone, index > 0 ? randomInt(2 * lengthMs) : undefined)
      }),
    )
  // A tick killed at the ledger blocks it until its lease has run out.
  for (let turn = 0; (await tick(`last-${turn}`, 'UTC')) === 'budget_hold'; turn++);

  const linesOf = (name: string) => readFileSync(join(home, name), 'utf8').split('\n').filter(Boolean)
  return {
    killed,
    ended,
    started: linesOf('started'),
    written: linesOf('written'),
    intruders: linesOf('intruders'),
  }
}
