/** Runs in every page of a window before the page's own scripts, in a context of its own. */
import { contextBridge, ipcRenderer, process, webUtils } from '../shell/page'
import { createBridge } from './page'
import { isBridgePage, readMachine, readWindowTarget } from './windowArguments'

const { argv: args, env } = process
const isMainFrame = window === window.top

if (isBridgePage({ isMainFrame, address: location.href, args })) {
  const windowTarget = readWindowTarget(args)
  contextBridge.exposeInMainWorld(
    'tarquen',
    createBridge({ ipcRenderer, getPathForFile: webUtils.getPathForFile, windowTarget }),
  )
  const machine = readMachine(args)
  if (machine) contextBridge.exposeInMainWorld('__NUVRO_MACHINE__', machine)
  // Pages record their own timing marks only for a benchmark.
  if (env.TARQUEN_BENCH === '1') contextBridge.exposeInMainWorld('__NUVRO_BENCH__', true)
}

if (env.TARQUEN_START_VIEW) {
  try {
    // Tests and benchmarks of other screens begin there. A view that was stored holds.
    const key = 'tarquen:default-main-view:v1'
    localStorage.setItem(key, localStorage.getItem(key) ?? env.TARQUEN_START_VIEW)
  } catch {
    // A page without storage begins at home.
  }
}

if (env.TARQUEN_VOICE_LAYOUT_SMOKE === '1' || env.TARQUEN_VOICE_SMOKE === '1') {
  try {
    // Shows the microphone's launcher to these self-tests from the first drawing on.
    localStorage.setItem('tarquen:voice-visible', '1')
  } catch {
    // A page without storage has no launcher either.
  }
}
