/** Saves chats as fast as it can, and prints each save once it has been told that it is done. It ends when it is killed. */
import { createFileQueue } from '../../src/lib/base/files/fileQueue'
import { createThreadStore } from '../../src/lib/threads/threadStore'
import { savedChat } from './savedChat'

const [dataFolder = '', ...ids] = process.argv.slice(2)
const store = createThreadStore({ dataFolder, ...createFileQueue() })

async function saveForEver(id: string): Promise<never> {
  for (;;) {
    const saved = await store.updateThreadFile('p1', id, stored =>
      savedChat(id, (stored?.updatedAt ?? 0) + 1),
    )
    process.stdout.write(`${id} ${saved?.updatedAt}\n`)
    await store.listThreadsAsync('p1')
  }
}

await Promise.all(ids.map(saveForEver))
