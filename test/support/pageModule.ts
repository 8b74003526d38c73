import { type BuildResult, build } from 'esbuild'
import type { Page } from 'playwright-core'

const builds = new Map<string, Promise<BuildResult<{ write: false }>>>()

/** The tests of a file share each module's build. */
function buildOnce(module: string) {
  const built =
    builds.get(module) ??
    build({ entryPoints: [module], bundle: true, write: false, jsx: 'automatic', outdir: 'unwritten' })
  builds.set(module, built)
  return built
}

/** Runs a module of test/page/ in a page, with its styles. It leaves at the window what the test wants to call. */
export async function loadPageModule(page: Page, module: string): Promise<void> {
  const { outputFiles = [] } = await buildOnce(module)
  const textOf = (kind: string) => outputFiles.find(({ path }) => path.endsWith(kind))?.text
  const styles = textOf('.css')
  if (styles) await page.addStyleTag({ content: styles })
  await page.evaluate(textOf('.js')!)
}
