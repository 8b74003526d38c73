import { sharedApplication, startApplication } from '../../support/application'
import { loadPageModule } from '../../support/pageModule'

/** The markdown editor in the application's own window, under its content policy. */
export async function editorPage(
  options?: Parameters<typeof startApplication>[0],
  module = 'test/page/editor.tsx',
) {
  const { page } = await (options ? startApplication(options) : sharedApplication())
  await loadPageModule(page, module)
  const call = <Result = void>(name: string, ...args: unknown[]) =>
    page.evaluate<Result>(`editor.${name}(...${JSON.stringify(args)})`)
  return {
    page,
    call,
    surface: page.getByRole('textbox', { name: 'Document' }),
    draft: () => call<string>('draft'),
    heard: () => page.evaluate<string[][]>('editor.heard'),

    /** The text says where the selection is: "one‹›" is a caret behind "one", "‹one› two" selects a word. */
    async open(marked: string) {
      const [, before, selected] = /(\w*)‹([^›]*)›/.exec(marked) ?? []
      await call('open', marked.replace(/[‹›]/g, ''))
      const words = selected?.match(/\w+/g)
      if (words) await call('select', words[0], words.at(-1))
      else if (before) await call('select', null, before)
    },

    /** Types a text. What stands in braces is a key, as in "one{Enter}{Mod+b}two". */
    async type(keys: string) {
      for (const [text, key] of keys.matchAll(/\{([^}]+)\}|[^{]+/g)) {
        if (key) await page.keyboard.press(key.replace('Mod', 'ControlOrMeta'))
        else await page.keyboard.type(text)
      }
    },

    async paste(text: string, html?: string) {
      await call('copy', { 'text/plain': text, ...(html && { 'text/html': html }) })
      await page.keyboard.press('ControlOrMeta+v')
    },
  }
}
