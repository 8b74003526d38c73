/** `cloud-tool-server`: an engine's tools on a cloud computer, over standard input and output. */
import { serveTools } from '../src/lib/browser/controlLine/serveTools'
import { cloudMcpServer } from '../src/lib/cloudEngine/computer/cloudMcpServer'
import { runScript } from './lib/runScript'

runScript({}, async () => {
  await serveTools(cloudMcpServer(process.env), process.stdin, process.stdout)
  return 0
})
