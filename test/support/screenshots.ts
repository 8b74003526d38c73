import type { Page } from 'playwright-core'
import { hostOf } from './connect'

const sizes = [
  { width: 600, height: 480 },
  { width: 1600, height: 1000 },
  { width: 960, height: 720 },
]

/**
 * Pictures of a page in both looks, as the smallest window, a large one and a new one, into test/output/. They are for
 * people to look at, so CI takes none.
 */
export async function takeScreenshots(page: Page, name: string): Promise<void> {
  if (process.env.CI) return
  for (const size of sizes) {
    await resize(page, size)
    for (const colorScheme of ['light', 'dark'] as const) {
      await page.emulateMedia({ colorScheme })
      await page.screenshot({
        animations: 'disabled',
        path: `test/output/${name}-${colorScheme}-${size.width}x${size.height}.png`,
      })
    }
  }
  await page.emulateMedia({ colorScheme: null })
}

/** The host limits what a view paints, so both are resized. */
export async function resize(page: Page, size: { width: number; height: number }): Promise<void> {
  await hostOf(page)?.setViewportSize(size)
  await page.setViewportSize(size)
}
