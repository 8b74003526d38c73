/** Zoom follows the site: across tabs, navigations and starts. */
import { webOriginOf } from '../address'
import type { SurfaceCore } from './surfaceCore'
import type { Tab } from './tab'

const ZOOM_LEVELS = [0.25, 0.5, 0.75, 0.9, 1, 1.1, 1.25, 1.5, 2, 3, 4, 5]
const ZOOM_EPSILON = 0.000001

const STEPS = {
  in: (now: number) => ZOOM_LEVELS.find(level => level > now + ZOOM_EPSILON) ?? 5,
  out: (now: number) => ZOOM_LEVELS.findLast(level => level < now - ZOOM_EPSILON) ?? 0.25,
  reset: () => 1,
}

export type ZoomDirection = keyof typeof STEPS

export const canZoom = (now: number, direction: ZoomDirection): boolean =>
  Math.abs(STEPS[direction](now) - now) >= ZOOM_EPSILON

export function createZoom(core: SurfaceCore) {
  const { zoomStore } = core.options
  const factors = zoomStore.load()

  function zoom(id: number, direction: ZoomDirection): boolean {
    if (!Object.hasOwn(STEPS, direction)) return core.fail('zoom', 'bad_direction')
    return core.act('zoom', core.tab(id), tab => {
      const factor = STEPS[direction](tab.page.getZoomFactor())
      setFactor(tab, factor)
      const origin = webOriginOf(tab.shown.url)
      if (origin) {
        factors.set(origin, factor)
        void zoomStore.save(origin, factor)
      }
      core.emitState()
    })
  }

  const applyOriginZoom = (tab: Tab) => setFactor(tab, factors.get(webOriginOf(tab.shown.url) ?? '') ?? 1)

  return { zoom, applyOriginZoom }
}

function setFactor({ page, shown }: Tab, factor: number): void {
  shown.zoomFactor = factor
  if (Math.abs(page.getZoomFactor() - factor) >= ZOOM_EPSILON) page.setZoomFactor(factor)
}
