import { expect, test } from 'vitest'
import { clampSideWidth, fitWidths, railWidthOf } from './horizontalFit'

test.each([
  ['a panel shrinks for the chat', { panelMin: 300, railMayCollapse: false }, [220, 360, 420]],
  ['but not below its minimum', { panelMin: 380, railMayCollapse: false }, [220, 380, 400]],
  ['a rail gives way first', { panelMin: 300 }, [0, 400, 600]],
  ['what is no width counts as none', { panel: Number.NaN, panelMin: -5 }, [220, 0, 780]],
])('%s', (_, wanted, widths) => {
  const rail = railWidthOf('roster', 0, 1000)
  const { railWidth, panelWidth, chatWidth } = fitWidths({ window: 1000, rail, panel: 400, ...wanted })
  expect([railWidth, panelWidth, chatWidth]).toEqual(widths)
})

test.each([
  [500, 800, 360],
  [500, 1600, 394],
  [150, 800, 200],
  [300, 400, 200],
])('a side of %i px in a window of %i is %i', (wanted, window, width) =>
  expect(clampSideWidth(wanted, window)).toBe(width),
)
