/** Counts up in a file under a lock, and is killed while it holds the lock for the last time. */
import { readFile, writeFile } from 'node:fs/promises'
import { holderHasDied, withLock } from '../../src/lib/base/files/lock'

const [lock = '', counter = ''] = process.argv.slice(2)
const ROUNDS = 3

for (let round = 1; round <= ROUNDS; round++) {
  await withLock(lock, { isStale: holderHasDied, waitMs: 60_000, retryMs: 1 }, async () => {
    await writeFile(counter, String(Number(await readFile(counter, 'utf8')) + 1))
    if (round === ROUNDS) process.kill(process.pid, 'SIGKILL')
  })
}
