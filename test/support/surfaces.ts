import type { Page } from 'playwright-core'

/** Loads the page again as a build with `TARQUEN_ALL_SURFACES=1` has it, so that all tests can share one build. */
export async function showAllSurfaces(page: Page): Promise<void> {
  await page.addInitScript('globalThis.__ALL_SURFACES__ = true')
  await page.reload()
}
