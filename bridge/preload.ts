/** Runs in every page of a window before the page's own scripts, in a context of its own. */
import { contextBridge, ipcRenderer, process, webUtils } from '../shell/page'
import { askAhead } from './askAhead'
import { createBridge } from './page'
import { isBridgePage, readMachine, readWindowTarget } from './windowArguments'

const { argv: args, env } = process
const isMainFrame = window === window.top

if (isBridgePage({ isMainFrame, address: location.href, args })) {
  const windowTarget = readWindowTarget(args)
  contextBridge.exposeInMainWorld(
    'tarquen',
    askAhead(createBridge({ ipcRenderer, getPathForFile: webUtils.getPathForFile, windowTarget })),
  )
  const machine = readMachine(args)
  if (machine) contextBridge.exposeInMainWorld('__NUVRO_MACHINE__', machine)
  // Pages record their own timing marks only for a benchmark.
  if (env.TARQUEN_BENCH === '1') contextBridge.exposeInMainWorld('__NUVRO_BENCH__', true)
}

// Tests and benchmarks of other views start there.
storeDefault('tarquen:default-main-view:v1', env.TARQUEN_START_VIEW)
// The demo offers listening without the person having to find its switch first.
storeDefault('tarquen:ambient-in-chat:v1', env.TARQUEN_AMBIENT_IN_CHAT)

if (env.TARQUEN_VOICE_LAYOUT_SMOKE === '1' || env.TARQUEN_VOICE_SMOKE === '1') {
  try {
    // These self-tests need the microphone's launcher from the first drawing on.
    localStorage.setItem('tarquen:voice-visible', '1')
  } catch {
    // A page without storage can't show the launcher either.
  }
}

/** Stores a value, unless the person has already chosen one. */
function storeDefault(key: string, value: string | undefined): void {
  try {
    if (value) localStorage.setItem(key, localStorage.getItem(key) ?? value)
  } catch {
    // A page without storage uses the application's own defaults.
  }
}
