import type { BrowserWindow } from '../../../../shell'
import { isSelfTestOn, SELF_TESTS } from '../../application/startup/selfTest'
import { drivers } from '../drivers'
import { createDriverFrame, type DriverNeeds } from './driver'

const EARLY_START_MS = 1500

/** Returns a function to call for each new window, before it loads its page. */
export function createDispatch(needs: DriverNeeds): (window: BrowserWindow) => void {
  const drive = createDriverFrame(needs)

  return window => {
    for (const name of SELF_TESTS) {
      if (name === 'KEYCHAIN_GUARD' || !isSelfTestOn(needs.env, name)) continue
      const row = drivers[name]
      const moment = new Promise<void>(start => {
        window.webContents.once('did-finish-load', start)
        if (!row.startsEarly) return
        window.webContents.once('did-stop-loading', start)
        setTimeout(start, EARLY_START_MS).unref()
      })
      void moment.then(() => drive({ name, timeoutMs: row.timeoutMs, load: row.load, window }))
    }
  }
}
