/** `browser-tool-server`: an engine's tools in the application, over standard input and output. */
import { browserMcpServer } from '../src/lib/browser/agent/tools/browserMcpServer'
import { serveTools } from '../src/lib/browser/controlLine/serveTools'
import { runScript } from './lib/runScript'

runScript({}, async () => {
  await serveTools(browserMcpServer(process.env), process.stdin, process.stdout)
  return 0
})
