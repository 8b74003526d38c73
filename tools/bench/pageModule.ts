import { setTimeout as pause } from 'node:timers/promises'
import { build } from 'esbuild'
import type { Screen } from './measurement'
import { startBareBrowser, withHome } from './running'

/**
 * Loads one of the page's modules, with its styles, into an empty page, and calls the function that the module adds to
 * the window.
 */
export async function callInPage<Result>(module: string, name: string, screen: Screen): Promise<Result> {
  const { outputFiles } = await build({
    entryPoints: [module],
    bundle: true,
    write: false,
    jsx: 'automatic',
    outdir: 'dist/bench',
    define: { 'process.env.NODE_ENV': '"production"', 'import.meta.url': 'location.href' },
  })
  const textOf = (kind: string) => outputFiles.find(({ path }) => path.endsWith(kind))?.text ?? ''
  return withHome(async home => {
    const { page, stop } = await startBareBrowser(home, screen)
    try {
      // The browser sometimes loads its first page twice.
      while (!(await page.evaluate('performance.now() > 500').catch(() => false))) await pause(50)
      await page.evaluate(`document.head.append(
        Object.assign(document.createElement('style'), { textContent: ${JSON.stringify(textOf('.css'))} }))`)
      // Without this, we would wait for ever if the page throws while it draws.
      const thrown = `new Promise((_, fail) => addEventListener('error', ({ error }) => error && fail(error)))`
      return await page.evaluate<Result>(`${textOf('.js')};Promise.race([${thrown}, ${name}()])`)
    } finally {
      await stop()
    }
  })
}
