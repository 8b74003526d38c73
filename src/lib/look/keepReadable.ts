/** Rejects a look's colours that would make something unreadable. */
import { contrast } from './colors'
import { deepMerge } from './deepMerge'
import { derive, isLight, themeOf } from './derive'
import type { Reject } from './normalizeInterface'
import { type ColorName, colorNames, type Look, themes } from './registry'

interface Floor {
  color: ColorName
  on: ColorName[]
  ratio: number
}

const textFloors: Floor[] = [
  { color: 'ink', on: ['background', 'surface', 'surface-control'], ratio: 4.5 },
  { color: 'ink-2', on: ['background', 'surface'], ratio: 3 },
]
/** Colours that the look doesn't set aren't checked. */
const markFloors: Floor[] = (['accent', 'danger', 'success', 'gold'] as const).map(color => ({
  color,
  on: ['background'],
  ratio: 3,
}))

/** The readable part of a look that is applied over another. `prefix` is its path in the whole look. */
export function keepReadable(look: Look, inherited: Look, prefix: string, reject: Reject): Look {
  const inheritsBackground = Boolean(inherited.colors?.background)
  let kept = look
  if (kept.base && inheritsBackground && !kept.colors?.background) {
    reject(`${prefix}base`, 'Inherited background already decides the theme')
    kept = without(kept, ['base'])
  }
  if (!kept.base && !kept.colors?.background && !inheritsBackground) kept = withInferredBase(kept)

  // Each round removes one field, and the next checks the result.
  for (let round = 0; round < colorNames.length + 2; round++) {
    const fault = findFault(kept, inherited)
    if (!fault) break
    reject(`${prefix}${fault.path.join('.')}`, fault.reason)
    kept = without(kept, fault.path)
  }
  return kept
}

/** Light text means a dark window, and vice versa. */
function withInferredBase(look: Look): Look {
  const { ink, surface } = look.colors ?? {}
  if (ink) return { ...look, base: isLight(ink) ? 'coffee' : 'paper' }
  if (surface) return { ...look, base: isLight(surface) ? 'paper' : 'coffee' }
  return look
}

/** The first unreadable colour that this look has caused, not the one below it. */
function findFault(look: Look, inherited: Look): { path: string[]; reason: string } | undefined {
  const effective: Look = deepMerge(inherited, look)
  const pinned = themeOf(effective)
  const floors = [...textFloors, ...markFloors.filter(({ color }) => effective.colors?.[color])]
  for (const theme of pinned ? [pinned] : themes) {
    const colors = derive(effective, theme)
    for (const { color, on, ratio: floor } of floors) {
      for (const ground of on) {
        const ratio = contrast(colors[color], colors[ground])
        if (ratio >= floor) continue
        const reason = `Contrast ${ratio.toFixed(2)}:1; ${color} on ${ground} needs ${floor}:1`
        const blamed = [color, ground].find(name => look.colors?.[name])
        if (blamed) return { path: ['colors', blamed], reason }
        if (look.base)
          return { path: ['base'], reason: `${reason}; inherited readable colors belong to the other theme` }
      }
    }
  }
}

function without(look: Look, [field, color]: string[]): Look {
  const rest: Look = deepMerge(look, color ? { [field!]: { [color]: null } } : { [field!]: null })
  if (rest.colors && Object.keys(rest.colors).length === 0) delete rest.colors
  return rest
}
