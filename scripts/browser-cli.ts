/** `browser-cli open <url>`, `click <number>` and so on: one call of the application's tools from an engine's shell. */
import { parseBrowserCommand } from '../src/lib/browser/agent/tools/browserCli'
import { callApp } from '../src/lib/browser/agent/tools/callApp'
import { runScript } from './lib/runScript'

runScript({ strict: false }, async ({ args }) => {
  const { ok, text, error } = await callApp(process.env, parseBrowserCommand(args))
  if (ok === false) console.error(error || 'Browser command failed.')
  else console.log(text || 'Done.')
  return ok === false ? 1 : 0
})
