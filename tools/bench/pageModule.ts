import { setTimeout as pause } from 'node:timers/promises'
import { build } from 'esbuild'
import type { Screen } from './measurement'
import { startBareBrowser, withHome } from './running'

/** Loads a module of the page's, with its styles, into a page of its own, and calls the function that it leaves at the window. */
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
      // Now and then a browser loads its first page twice.
      while (!(await page.evaluate('performance.now() > 500').catch(() => false))) await pause(50)
      await page.evaluate(`document.head.append(
        Object.assign(document.createElement('style'), { textContent: ${JSON.stringify(textOf('.css'))} }))`)
      // A page that throws while it draws would be waited for for ever.
      const thrown = `new Promise((_, fail) => addEventListener('error', ({ error }) => error && fail(error)))`
      return await page.evaluate<Result>(`${textOf('.js')};Promise.race([${thrown}, ${name}()])`)
    } finally {
      await stop()
    }
  })
}
