/** Zoom follows the site: across tabs, navigations and starts. */
import { webOriginOf } from '../address'
import type { SurfaceCore } from './surfaceCore'
import type { Tab } from './tab'

const ZOOM_LEVELS = [0.25, 0.5, 0.75, 0.9, 1, 1.1, 1.25, 1.5, 2, 3, 4, 5]
const ZOOM_EPSILON = 0.000001
const MAX_ZOOM_ORIGINS = 200
const SAVE_DELAY_MS = 250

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
  /** The most recently set last. */
  const factors = zoomStore.load()
  let timer: NodeJS.Timeout | undefined

  function zoom(id: number, direction: ZoomDirection): boolean {
    if (!Object.hasOwn(STEPS, direction)) return core.fail('zoom', 'bad_direction')
    return core.act('zoom', core.tab(id), tab => {
      const factor = STEPS[direction](tab.page.getZoomFactor())
      setFactor(tab, factor)
      rememberOriginZoom(webOriginOf(tab.shown.url), factor)
      core.emitState()
    })
  }

  function rememberOriginZoom(origin: string | null, factor: number): void {
    if (!origin) return
    factors.delete(origin)
    if (factor !== 1) factors.set(origin, factor)
    if (factors.size > MAX_ZOOM_ORIGINS) factors.delete(factors.keys().next().value!)
    clearTimeout(timer)
    timer = setTimeout(persistZoom, SAVE_DELAY_MS).unref()
  }

  function persistZoom(): void {
    if (timer) void zoomStore.save(factors)
    clearTimeout(timer)
    timer = undefined
  }

  const applyOriginZoom = (tab: Tab) => setFactor(tab, factors.get(webOriginOf(tab.shown.url) ?? '') ?? 1)

  return { zoom, applyOriginZoom, persistZoom }
}

function setFactor({ page, shown }: Tab, factor: number): void {
  shown.zoomFactor = factor
  if (Math.abs(page.getZoomFactor() - factor) >= ZOOM_EPSILON) page.setZoomFactor(factor)
}
