/** Gives the page's own scripts access to objects of the application's script. */
import { joinWorlds, type Parcel } from './worlds'

const line = new EventTarget()
document.dispatchEvent(new MouseEvent('application-script', { relatedTarget: line }))
const page = joinWorlds(line, 'application', 'page')
/** The first function that the page's world shares: it defines a global there. */
const expose = page.shared(1)

export const contextBridge = {
  /**
   * Puts `api` into the page's global scope under `name`, before the page's own scripts run. The page can call its
   * functions, and pass callbacks to them. They may return promises or functions; everything else is copied.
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
