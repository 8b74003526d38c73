/** `unpack-update <application folder> <version>`: makes the download beside that folder ready to take its place. */
import { unpackUpdate } from '../src/lib/updates/client/installer'
import { runScript } from './lib/runScript'

runScript({ allowPositionals: true }, async ({ positionals: [appPath, version] }) => {
  if (!appPath || !version) throw new Error('Usage: unpack-update <application folder> <version>')
  await unpackUpdate(appPath, version)
  return 0
})
