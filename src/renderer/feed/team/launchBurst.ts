import { sleep } from '../../../lib/base/async/sleep'

const PARTICLES = 240
const LANDS_AFTER_MS = 1500
const ENDS_AFTER_MS = 2400

/** The orb flies apart over the whole window. Resolves when it has landed; its layer goes by itself a little later. */
export function launchBurst(orb: HTMLElement): Promise<void> {
  const layer = Object.assign(document.createElement('canvas'), {
    className: 'feed-burst',
    width: innerWidth * devicePixelRatio,
    height: innerHeight * devicePixelRatio,
  })
  const pen = layer.getContext('2d')
  if (!pen) return Promise.resolve()
  document.body.append(layer)
  pen.scale(devicePixelRatio, devicePixelRatio)
  pen.fillStyle = getComputedStyle(layer).color

  const { left, top, height } = orb.getBoundingClientRect()
  const radius = height / 2
  const particles = Array.from({ length: PARTICLES }, () => {
    const distance = Math.sqrt(Math.random()) * radius
    return {
      angle: Math.random() * 2 * Math.PI,
      distance,
      flight: (0.2 + Math.random()) * innerHeight * 0.6,
      // Outer particles first.
      delay: (1 - distance / radius) * 0.28 + Math.random() * 0.05,
    }
  })

  const began = performance.now()
  const draw = () => {
    const age = (performance.now() - began) / ENDS_AFTER_MS
    if (age >= 1) return layer.remove()
    pen.clearRect(0, 0, innerWidth, innerHeight)
    for (const { angle, distance, flight, delay } of particles) {
      const gone = Math.max(0, (age - delay) / (1 - delay))
      const away = distance + flight * (1 - (1 - gone) ** 3)
      pen.globalAlpha = 1 - gone
      pen.fillRect(left + radius + Math.cos(angle) * away, top + radius + Math.sin(angle) * away, 2, 2)
    }
    requestAnimationFrame(draw)
  }
  draw()
  return sleep(LANDS_AFTER_MS)
}
