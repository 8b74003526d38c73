/** The board server, its canvas page and its shell client are external programs that a release contains. */
import { createHash } from 'node:crypto'
import { access, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { codeOf } from '../../../base/errors'

export type BoardFiles = Awaited<ReturnType<typeof readBoardFiles>>

export async function readBoardFiles(resourceDir: string) {
  const serverPath = join(resourceDir, 'server.py')
  const wrapperPath = join(resourceDir, 'nuvro_server.py')
  const [script, canvas] = await Promise.all([
    readFile(serverPath),
    readFile(join(resourceDir, 'canvas.html')),
    access(wrapperPath),
  ]).catch(cause => {
    if (codeOf(cause) !== 'ENOENT') throw cause
    throw new Error(`Whiteboard needs its board server, which is not installed in ${resourceDir}.`, { cause })
  })
  return {
    serverPath,
    wrapperPath,
    cliPath: join(resourceDir, 'nuvro_board.py'),
    script,
    canvas,
    /** Computed as the server does. */
    version: createHash('md5').update(script).digest('hex').slice(0, 10),
  }
}
