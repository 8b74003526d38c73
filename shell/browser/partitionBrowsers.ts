/** One browser for each storage partition, for plain windows: a browser has only one storage that lasts. */
import { createHash } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { Engine } from './engine'
import type { WindowRequest } from './engineWindows'

export function partitionBrowsers(profileFolder: string, launch: (profileFolder: string) => Promise<Engine>) {
  const running = new Map<string, Promise<Engine>>()
  const folderOf = (partition: string) =>
    join(profileFolder, 'Partitions', createHash('sha256').update(partition).digest('hex').slice(0, 16))

  return {
    async openWindow(partition: string, request: WindowRequest) {
      if (!running.has(partition)) {
        const starting = forget(partition).then(() => launch(folderOf(partition)))
        running.set(partition, starting)
        const over = () => running.delete(partition)
        void starting.then(({ closed }) => closed).then(over, over)
      }
      return (await running.get(partition)!).openWindow(request)
    },
    quit: () =>
      Promise.allSettled(
        [...running].map(async ([partition, engine]) => {
          await (await engine).quit()
          await forget(partition)
        }),
      ),
  }

  async function forget(partition: string) {
    if (!partition.startsWith('persist:'))
      await rm(folderOf(partition), { recursive: true, force: true, maxRetries: 3 })
  }
}
