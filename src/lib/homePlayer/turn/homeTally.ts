/** How many answers were finished on this Mac. Only the number is kept. */
import { mkdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import { readJsonFileAsync } from '../../base/files/fileProbes'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { recordOf } from '../../base/json/fields'

export function createHomeTally(file: string) {
  /** Every change is chained to it, so none is lost and none is read half done. */
  let turns = readJsonFileAsync(file).then(saved => {
    const { turns: count } = recordOf(saved)
    return Number.isSafeInteger(count) ? Math.max(0, Number(count)) : 0
  })

  async function save(count: number): Promise<void> {
    await mkdir(dirname(file), { recursive: true })
    await writeFileAtomic(file, JSON.stringify({ turns: count, updatedAt: new Date().toISOString() }))
  }

  return {
    read: (): Promise<number> => turns,
    bump(): void {
      turns = turns.then(async count => {
        // The next write that works stores this one too.
        await save(count + 1).catch(() => {})
        return count + 1
      })
    },
  }
}
