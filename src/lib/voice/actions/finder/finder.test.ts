import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, test, vi } from 'vitest'
import { voiceActionsAtWork } from '../../../../../test/support/voiceActionsAtWork'

test('the selection is read without losing the clipboard, also when two ask at once', async () => {
  const { act, clipboard, desktop, scripts } = voiceActionsAtWork()
  clipboard.text = 'earlier'
  expect(await Promise.all([act('search_selected_web'), act('copy_selection')])).toMatchObject([
    { error: 'No selected text found.' },
    { ok: true, message: 'I did not find selected text.' },
  ])
  expect(clipboard.text).toBe('earlier')
  expect(String(scripts().at(-1))).toContain('$.NSPasteboard.generalPasteboard.writeObjects($(copies))')

  vi.spyOn(desktop.mac, 'script').mockImplementation(async () => (clipboard.text = 'green\n  tea'))
  expect(await act('search_selected_web')).toMatchObject({ query: 'green tea' })
  expect(clipboard.text).toBe('earlier')
  expect((await act('copy_selection')).message).toBe('Selected text says: green tea')
  expect(clipboard.text).toBe('green\n  tea')
})

test('a copied path counts only inside the home folder, and is never cut', async () => {
  const { act, clipboard, home, standIn, scripts } = voiceActionsAtWork()
  const folder = join(home, 'd'.repeat(240))
  const file = join(folder, 'say "hi".sh')
  mkdirSync(folder)
  writeFileSync(file, '')
  for (const [text, answer] of [
    ['/etc/hosts', 'Clipboard path must be inside the home folder.'],
    ['~/../other', 'Clipboard path must be inside the home folder.'],
    ['~root/x', 'Clipboard does not contain a supported local path.'],
    ['~/missing', 'Clipboard path does not exist.'],
    [`"${pathToFileURL(file)}"\r\nmore`, 'Opened Quick Look for clipboard path: say "hi".sh.'],
  ] as const) {
    clipboard.text = text
    const { message, error } = await act('quick_look_clipboard_path')
    expect(message ?? error).toBe(answer)
  }
  expect(scripts()).toEqual([expect.arrayContaining([`reveal POSIX file ${JSON.stringify(file)}`])])

  for (const target of ['terminal', 'cursor']) await act('open_clipboard_path_app', { target })
  expect(standIn.calls('open').map(({ args }) => args)).toEqual([
    ['-a', 'Terminal', folder],
    ['-a', 'Cursor', file],
  ])
})

test('the front folder and the selection are told by what can be seen', async () => {
  const { act, clipboard, home, standIn } = voiceActionsAtWork()
  mkdirSync(join(home, 'zoo'))
  for (const name of [...'abcdefghij', '.hidden']) writeFileSync(join(home, name), '')
  standIn.answer(
    'osascript',
    { when: 'selectedItems', stdout: `${home}/zoo/\n${home}/a\n${home}/gone` },
    { stdout: `Home\n${home}/` },
  )
  expect(await act('finder_folder_listing')).toMatchObject({
    message: 'Finder folder contents: zoo, a, b, c, d, e, f, g, and 3 more',
    observed: { count: 12, shown: 11 },
  })
  await act('copy_finder_selection_summary')
  expect(clipboard.text).toBe(
    'Finder selection: 3 items\nTypes: 1 folder, 2 files\nVisible names: zoo, a, gone',
  )
})
