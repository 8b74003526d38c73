import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type Application, startApplication } from '../../support/application'
import { hostOf } from '../../support/connect'
import { temporaryFolder } from '../../support/temporaryFolder'

test('no word is lost when the application is killed, or the window closed, right after it was typed', async () => {
  const [home, cwd] = [temporaryFolder(), temporaryFolder()]
  const file = join(cwd, 'note.md')
  writeFileSync(file, 'One.\n')
  async function typeAfter({ page }: Application, words: string, typed: string) {
    await page.getByRole('textbox', { name: 'Document', exact: true }).getByText(words).click()
    await page.keyboard.type(typed)
  }
  const start = () =>
    startApplication({ home, cwd, args: ['note.md'], env: { TARQUEN_USER_DATA_DIR: join(home, 'data') } })
  const unsaved = join(home, 'data/markdown-unsaved')
  const copies = () =>
    readdirSync(unsaved)
      .filter(name => name.endsWith('.json'))
      .map(name => join(unsaved, name))
  // On a busy machine the autosave can be first.
  const written = () => [file, ...copies()].map(path => readFileSync(path, 'utf8')).join()

  const killed = await start()
  await typeAfter(killed, 'One.', ' Two.')
  await expect.poll(written, { interval: 5 }).toContain('Two.')
  killed.process.kill('SIGKILL')
  await killed.exited

  const closed = await start()
  await typeAfter(closed, 'One. Two.', ' Three.')
  await hostOf(closed.page).close()
  await expect.poll(() => readFileSync(file, 'utf8')).toBe('One. Two. Three.\n')
})
