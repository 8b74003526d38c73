import { build } from 'esbuild'
import type { Page } from 'playwright-core'

/** Runs a module of test/page/ in a page, with its styles. It leaves at the window what the test wants to call. */
export async function loadPageModule(page: Page, module: string): Promise<void> {
  const { outputFiles } = await build({
    entryPoints: [module],
    bundle: true,
    write: false,
    jsx: 'automatic',
    outdir: 'unwritten',
  })
  const textOf = (kind: string) => outputFiles.find(({ path }) => path.endsWith(kind))?.text
  const styles = textOf('.css')
  if (styles) await page.addStyleTag({ content: styles })
  await page.evaluate(textOf('.js')!)
}
