import { runScript } from '../runScript'
import type { LaneContext } from '../session'

const TAB_SCRIPT = `
const BROWSERS = [
  { label: 'chrome', name: 'Google Chrome', title: 'title' },
  { label: 'safari', name: 'Safari', title: 'name' },
]

/** Empty for a window without tabs, such as Safari's settings. */
function listed(window, title) {
  try {
    return [window.tabs[title](), window.tabs.url()]
  } catch {
    return [[], []]
  }
}

function act(words) {
  const holds = text => (text || '').toLowerCase().includes(words.toLowerCase())
  for (const { label, name, title } of BROWSERS)
    for (const browser of personsOwn(name))
      for (const window of browser.windows()) {
        const [titles, addresses] = listed(window, title)
        const place = titles.findIndex((own, at) => holds(own) || holds(addresses[at]))
        if (place < 0) continue
        if (label === 'chrome') window.activeTabIndex = place + 1
        else window.currentTab = window.tabs[place]
        window.index = 1
        browser.activate()
        return label + ':' + titles[place]
      }
  return 'missing'
}`

/** Brings forward the first tab whose title or address holds these words. Returns "<browser>:<title>" or "missing". */
export const switchTab = (context: LaneContext, words: string): Promise<string> =>
  runScript(context, TAB_SCRIPT, [words], 10_000)
