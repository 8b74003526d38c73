import type { WorldVillage } from '../../../types'

export const MAP = { width: 900, height: 500 }

const RINGS = [
  { from: 0, to: 8, across: 165, down: 92 },
  { from: 8, to: 22, across: 300, down: 160 },
  { from: 22, to: Infinity, across: 405, down: 212 },
]

export interface VillageSlot {
  village: WorldVillage
  x: number
  y: number
  here: boolean
}

/** The current village in the middle of the map, the others around it in their order. */
export function layoutVillageRings(villages: readonly WorldVillage[], currentId: string): VillageSlot[] {
  const middle = { x: MAP.width / 2, y: MAP.height / 2 }
  const others = villages.filter(({ id }) => id !== currentId)
  return [
    ...villages.filter(({ id }) => id === currentId).map(village => ({ village, ...middle, here: true })),
    ...RINGS.flatMap(({ from, to, across, down }, ring) =>
      others.slice(from, to).map((village, at, { length }) => {
        const angle = (2 * Math.PI * at) / length + 0.4 * ring - Math.PI / 2
        const stagger = ring === 0 ? 0 : at % 2 ? 10 : -10
        return {
          village,
          x: middle.x + Math.cos(angle) * across,
          y: middle.y + Math.sin(angle) * down + stagger,
          here: false,
        }
      }),
    ),
  ]
}
