import { expect } from 'vitest'
import { editorPage } from './editorPage'

/** The editor with the application's own bridge. */
export async function blocksPage(options?: Parameters<typeof editorPage>[0]) {
  const editor = await editorPage(options, 'test/page/blocks.tsx')
  const block = (kind: string) => editor.surface.locator(`[data-md-block="${kind}"]`).first()
  return {
    ...editor,
    block,
    press: (kind: string, name: string) => block(kind).getByRole('button', { name, exact: true }).click(),
    saved: () => expect.poll(editor.draft, { timeout: 20_000 }),
  }
}
