/** Installs and builds what is missing, then becomes the application's main process. */
import { delimiter } from 'node:path'
import { leave } from './ensure.mjs'
import { setUp } from './setUp.mjs'

const isHidden = process.env.TARQUEN_BACKGROUND_WINDOW === '1'
const isDemo = process.argv.includes('--demo')
const asksVersion = process.argv.includes('--version')
// The demo also shows the views that are normally switched off.
if (isDemo) process.env.TARQUEN_ALL_SURFACES ??= '1'
const hasScreen = process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY
if (!hasScreen && !isHidden && !asksVersion)
  leave('There is no screen here (DISPLAY is not set), and Nuvro needs one.')
await setUp()
if (isDemo) await (await import('./demo.mjs')).playDemo()
leaveToolsToDevelopers()
await import(new URL('../dist/main.js', import.meta.url).href)

/**
 * npm puts this checkout's tools before the person's programs. The engines and terminals that Nuvro starts would take our
 * `tsc` for the one of their project. npm also names this folder as the one that it was called in, and some tools work there
 * instead of in the folder that they are started in.
 */
function leaveToolsToDevelopers() {
  const folders = (process.env.PATH ?? '').split(delimiter)
  // What follows is as the person had it, even if npm has started their shell.
  const lastOfNpm = folders.findIndex(folder => folder.endsWith('node-gyp-bin'))
  if (lastOfNpm >= 0) process.env.PATH = folders.slice(lastOfNpm + 1).join(delimiter)
  delete process.env.INIT_CWD
}
