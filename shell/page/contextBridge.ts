/** Hands objects of the application's script to the page's own scripts. */
import { joinWorlds, type Parcel } from './worlds'

const line = new EventTarget()
document.dispatchEvent(new MouseEvent('application-script', { relatedTarget: line }))
const page = joinWorlds(line, 'application', 'page')
/** The first function that the page's side shares. */
const expose = page.shared(1)

export const contextBridge = {
  /**
   * Puts `api` into the page's global scope under `name`, before the page's own scripts run. Its functions can be
   * called from there, with callbacks among their arguments, and answer promises or removers; everything else is
   * copied.
   */
  exposeInMainWorld(name: string, api: unknown): void {
    expose(name, wrapUp(api))
  },
}

function wrapUp(api: unknown): Parcel {
  if (typeof api === 'function') return ['function', page.share(api as () => unknown)]
  if (Object.prototype.toString.call(api) !== '[object Object]') return ['value', api]
  return ['group', Object.entries(api as object).map(([name, value]) => [name, wrapUp(value)])]
}
