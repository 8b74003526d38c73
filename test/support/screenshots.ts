import type { Page } from 'playwright-core'

const sizes = [
  { width: 960, height: 720 },
  { width: 600, height: 480 },
  { width: 1600, height: 1000 },
]

/** Pictures of a page in both looks, as a new window, as the smallest and as a large one, into test/output/. */
export async function takeScreenshots(page: Page, name: string): Promise<void> {
  for (const colorScheme of ['light', 'dark'] as const)
    for (const size of sizes) {
      await page.emulateMedia({ colorScheme })
      await page.setViewportSize(size)
      await page.screenshot({
        animations: 'disabled',
        path: `test/output/${name}-${colorScheme}-${size.width}x${size.height}.png`,
      })
    }
  await page.emulateMedia({ colorScheme: null })
}
