/** The YouTube tabs of the person's own Chrome, which has to allow scripts from Apple Events. */
import { runScript } from '../runScript'
import type { LaneContext } from '../session'

const WATCH_PAGE = 'youtube.com/watch'

export const videoAddress = (id: string, marker: string): string =>
  `https://www.${WATCH_PAGE}?v=${id}&ambient=${marker}`

const CHROME_SCRIPT = `
const GONE = -1728
const video = (tab, call) =>
  tab.execute({ javascript: "(v => v ? String(v." + call + ") : '')(document.querySelector('video'))" })
const isPaused = tab => video(tab, 'paused') === 'true'

function act(mode, wanted = '') {
  let wasPlaying = ''
  for (const chrome of personsOwn('Google Chrome')) {
    const windows = chrome.windows().filter(window => window.mode() !== 'incognito')
    const front = mode === 'resume' && !wanted ? windows.slice(0, 1).map(window => window.activeTab) : []
    for (const tab of [...front, ...windows.flatMap(window => window.tabs())]) {
      try {
        const address = tab.url() || ''
        if (!address.includes('${WATCH_PAGE}') || !address.includes(wanted)) continue
        if (mode === 'pause') {
          if (!wasPlaying && video(tab, 'paused') === 'false') wasPlaying = address
          video(tab, 'pause()')
        } else if (mode === 'resume' && (wanted || isPaused(tab))) {
          video(tab, 'play()')
          return 'resumed ' + address
        } else if (mode === 'close' && wanted) {
          tab.close()
          return 'closed'
        }
      } catch (error) {
        // The person may close a tab meanwhile.
        if (error.errorNumber !== GONE) throw error
      }
    }
  }
  return mode === 'pause' ? wasPlaying : 'missing'
}`

/**
 * Acts on tabs whose address holds `target`, or on any. A pause returns the address that was playing, a resume "resumed
 * <address>"; "missing" means that no tab fits.
 */
export const chromeCtl = (context: LaneContext, mode: 'pause' | 'resume' | 'close', target = '') =>
  runScript(context, CHROME_SCRIPT, [mode, target], 15_000)
